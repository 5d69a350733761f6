import { PassThrough } from 'node:stream'
import { expect, test, vi } from 'vitest'
import { DevToolsPipe } from './devtools.ts'
import { type CutMessage, MessageReader } from './message-reader.ts'

test('messages arrive whole, in pieces of any size, and cut when they are too long', () => {
  const text = `a\0${'é'.repeat(4)}\0${'b'.repeat(5000)}${'c'.repeat(5000)}\0last\0`
  for (const size of [1, 7, 4000, 100_000]) {
    const found: (string | CutMessage)[] = []
    const take = (message: string | CutMessage) => void found.push(message)
    const reader = new MessageReader(take, take, 8000)
    const bytes = Buffer.from(text)
    for (let at = 0; at < bytes.length; at += size) reader.read(bytes.subarray(at, at + size))
    expect(found).toEqual(['a', 'éééé', { start: 'b'.repeat(1024), end: 'c'.repeat(1024) }, 'last'])
  }
})

const LONG = Buffer.alloc(129 * 1024 * 1024, 'x')

/** A pipe with one page, and a way to say something as the browser. */
function openPipe() {
  const reader = new PassThrough({ highWaterMark: 2 ** 30 })
  const pipe = new DevToolsPipe(new PassThrough(), reader, () => {})
  const page = pipe.session('A1')
  const said: unknown[] = []
  page.on('Runtime.consoleAPICalled', ({ type, args }) => said.push([type, args[0]?.value]))
  const say = (...pieces: (string | Buffer)[]) => {
    for (const piece of pieces) reader.write(piece)
  }
  return { page, said, say }
}
const tail = '"},"sessionId":"A1"}\0'

test('a page that says too much is heard to have done so, and nothing else happens', async () => {
  const { page, said, say } = openPipe()
  const answer = page.send('Runtime.evaluate', { expression: '1' })
  say('{"method":"Runtime.consoleAPICalled","params":{"type":"warning","args":"', LONG, tail)
  say('{"method":"Runtime.exceptionThrown","params":{"text":"', LONG, tail)
  say('{"method":"Page.frameNavigated","params":{"url":"', LONG, tail)
  say('{"id":1,"result":{"value":"', LONG, tail)
  await expect(answer).rejects.toThrow('The page answered more than can be read.')
  expect(said).toEqual([
    ['warning', 'A text too long to show.'],
    ['error', 'A text too long to show.'],
  ])
})

test('a listener that stumbles fails alone', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { page, said, say } = openPipe()
  page.on('Runtime.consoleAPICalled', () => {
    throw new Error('No such thing')
  })
  for (const value of ['one', 'two'])
    say(
      `{"method":"Runtime.consoleAPICalled","params":{"type":"log","args":[{"value":"${value}"}]},"sessionId":"A1"}\0`,
    )
  await expect
    .poll(() => said)
    .toEqual([
      ['log', 'one'],
      ['log', 'two'],
    ])
  expect(warn).toHaveBeenCalledTimes(2)
})
