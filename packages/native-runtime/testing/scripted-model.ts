// Stands in for the models behind the agent tools, so that the real tools take whole turns offline and without an
// account. A test says what the model answers; both tools' protocols are spoken at one address.
import http, { type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'
import { answerClaude, hearClaude, refuseClaude } from './claude-model.ts'
import { answerCodex, hearCodex, refuseCodex } from './codex-model.ts'
import type { Heard, Step } from './script.ts'

export interface ScriptedModel {
  url: string
  /** Answers the conversation in which `words` were said, step by step; then "Done.". The latest words decide. */
  on(words: string, ...steps: Step[]): void
  /** Every request for an answer, oldest first. */
  heard: Heard[]
  close(): Promise<void>
}

export async function startScriptedModel(): Promise<ScriptedModel> {
  const scripts: { words: string; steps: Step[] }[] = []
  const heard: Heard[] = []

  function nextStep({ said, compacts }: Heard): Step {
    if (compacts) return { say: 'What was said so far.' }
    for (const message of said.toReversed()) {
      const script = scripts.findLast(({ words }) => message.includes(words))
      if (script) return script.steps.shift() ?? { say: 'Done.' }
    }
    return { say: `No script answers "${said.at(-1)}".` }
  }

  async function answer(request: Heard, response: ServerResponse) {
    heard.push(request)
    const next = nextStep(request)
    const step = typeof next === 'function' ? await next(request) : next
    if (step.after) await wait(step.after)
    if ('silent' in step) return
    const claude = request.tool === 'claude'
    if ('refuse' in step || 'limitUntil' in step) (claude ? refuseClaude : refuseCodex)(response, step)
    else await (claude ? answerClaude : answerCodex)(response, request, step, heard.length)
  }

  const server = http.createServer((request, response) => {
    const chunks: Buffer[] = []
    request.on('data', chunk => chunks.push(chunk))
    request.on('end', () => {
      const address = request.url?.split('?')[0] ?? ''
      const body = Buffer.concat(chunks).toString()
      const asked = request.method === 'POST'
      if (asked && address.endsWith('/messages')) void answer(hearClaude(request.headers, body), response)
      else if (asked && address.endsWith('/responses'))
        void answer(hearCodex(request.headers, body), response)
      else if (address.endsWith('/count_tokens')) response.end('{"input_tokens":1}')
      // Where Codex renews its sign-in.
      else if (address.endsWith('/token'))
        response.writeHead(401).end('{"error":{"code":"refresh_token_expired"}}')
      else response.writeHead(404).end('{}')
    })
  })
  // Codex tries a web socket first and gives up at once only on this answer.
  server.on('upgrade', (_, socket) => {
    socket.on('error', () => {})
    socket.end('HTTP/1.1 426 Upgrade Required\r\nContent-Length: 0\r\n\r\n')
  })
  await new Promise<void>(ready => server.listen(0, '127.0.0.1', ready))

  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    heard,
    on: (words, ...steps) => void scripts.push({ words, steps }),
    async close() {
      server.closeAllConnections()
      await new Promise(closed => server.close(closed))
    },
  }
}
