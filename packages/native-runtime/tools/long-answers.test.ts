import { bytesAsRead, LONGEST_ANSWER } from '@quorvane/operating-contracts'
import { expect, it } from 'vitest'
import type { HostTool } from '../engines/engine.ts'
import { playTurn, useTestAgents } from '../testing/run-turn.ts'
import type { Answer } from '../testing/script.ts'

const agents = useTestAgents()

const LINES = { English: 'The hull is dry.\n', Russian: 'Корпус сух.\n', JSON: '{"hull":["dry"]}\n' }

/** The longest answer of this kind that the server gives. */
function longest(line: string) {
  const each = bytesAsRead(line + line) - bytesAsRead(line)
  return { content: line.repeat(Math.floor((LONGEST_ANSWER - 100) / each)) }
}

const readLog: HostTool = {
  name: 'read_log',
  description: 'Reads the log',
  inputSchema: { type: 'object', properties: { kind: { type: 'string' } } },
  readOnly: true,
  invoke: async input => longest(LINES[(input as { kind: keyof typeof LINES }).kind]),
}

it.each<['claude' | 'codex', string, (kind: string) => Answer]>([
  ['claude', 'a call', (kind: string) => ({ host: 'read_log', input: { kind } })],
  ['codex', 'a call', (kind: string) => ({ host: 'read_log', input: { kind } })],
  [
    'codex',
    'a script',
    (kind: string) => ({
      tool: 'exec',
      input: `text(await tools.mcp__quorvane__read_log({ kind: '${kind}' }))`,
    }),
  ],
])('hands the model of %s the longest answer whole by %s', async (engine, _, step) => {
  agents.model.on('Read the log', ...Object.keys(LINES).map(kind => step(kind)))
  const { ended } = playTurn(agents, engine, { say: 'Read the log', tools: [readLog] })
  expect(await ended).toEqual({ kind: 'completed' })
  const { results } = agents.model.heard.at(-1)!
  const plain = (text: string) => text.replaceAll('\\', '')
  const arrived = Object.values(LINES).map((line, at) =>
    plain(results[at] ?? '').includes(plain(JSON.stringify(longest(line)))),
  )
  expect(arrived).toEqual([true, true, true])
})
