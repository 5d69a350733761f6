import type { Readable } from 'node:stream'

/** Lines as they come; unlike readline's, a line separator inside a JSON text doesn't break them. */
export async function* linesOf(output: Readable): AsyncGenerator<string> {
  let begun: string[] = []
  for await (const chunk of output.setEncoding('utf8')) {
    const [first, ...others] = (chunk as string).split('\n')
    begun.push(first!)
    for (const next of others) {
      yield begun.join('')
      begun = [next]
    }
  }
  yield begun.join('')
}
