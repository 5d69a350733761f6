// What the real tools say only seldom, read without them.
import { expect, test } from 'vitest'
import type { CreatorEvent } from '../creator.ts'
import { readClaudeEvent } from './claude-events.ts'
import { readCodexEvent } from './codex-events.ts'
import { nativeError } from './failure-text.ts'
import { appendText, newReading } from './reading.ts'
import { traceToolArguments, traceValue } from './trace.ts'
import { failureOf } from './verdict.ts'

const WANTED = { engine: 'claude', cliModel: 'opus', resumed: undefined, hasQuestions: false } as const
const ENDED = { kind: 'ended', code: 0, complaint: '' } as const

async function read(engine: 'claude' | 'codex', events: Record<string, unknown>[]) {
  const reading = newReading()
  const seen: CreatorEvent[] = []
  const context = {
    reading,
    root: '/tree',
    trace: { hide() {}, write: async () => {} },
    session: { read: () => undefined, save: async () => {}, drop: async () => {} },
    onEvent: (event: CreatorEvent) => seen.push(event),
  }
  for (const event of events) await (engine === 'codex' ? readCodexEvent : readClaudeEvent)(event, context)
  return { reading, seen }
}

const text = (words: string, more = {}) => ({
  type: 'assistant',
  message: { id: words, model: 'opus', content: [{ type: 'text', text: words }] },
  ...more,
})
const done = { type: 'result', subtype: 'success', result: 'Done.' }

test('keeps a helper’s words and model out of the reply', async () => {
  const helper = { type: 'assistant', parent_tool_use_id: 't1' }
  const { reading } = await read('claude', [
    text('Planning.'),
    {
      ...text('screens/A.tsx'),
      ...helper,
      message: { model: 'small', content: [{ type: 'text', text: 'x' }] },
    },
    text('Done.'),
    done,
  ])
  expect(reading.reply).toBe('Planning.\n\nDone.')
  expect(failureOf(reading, ENDED, WANTED)).toBeUndefined()
})

test.each<[string, 'claude' | 'codex', Record<string, unknown>[], string | undefined]>([
  [
    'a search of the web',
    'codex',
    [
      { type: 'item.completed', item: { type: 'web_search' } },
      { type: 'item.completed', item: { type: 'agent_message', text: 'Found.' } },
      { type: 'turn.completed' },
    ],
    'Native Studio author attempted web search, which is disabled.',
  ],
  ['no end', 'claude', [text('Hi')], 'Native Studio author did not report a completed turn.'],
  ['no reply', 'claude', [{ ...done, result: ' ' }], 'Native Studio author completed without a response.'],
  [
    'a used-up plan',
    'claude',
    [{ ...done, is_error: true, result: 'You’ve hit your limit · resets 3pm' }],
    'You’ve hit your limit · resets 3pm',
  ],
  [
    'an unnamed failure',
    'claude',
    [{ type: 'result', subtype: 'error_max_turns' }],
    'Native Claude ended with error_max_turns',
  ],
  ['the first reason', 'codex', [{ type: 'error', message: 'One' }, { type: 'turn.failed' }], 'One'],
  ['a lost connection', 'claude', [text('Retrying', { message: { model: '<synthetic>' } }), done], undefined],
])('judges a run with %s', async (_, engine, events, failure) => {
  const { reading } = await read(engine, events)
  expect(failureOf(reading, ENDED, WANTED)).toBe(failure)
})

test('reports edits inside the tree and reads of connectors', async () => {
  const use = (name: string, input = {}) => ({
    type: 'assistant',
    message: { content: [{ type: 'tool_use', name, input }] },
  })
  const claude = await read('claude', [
    use('Write', { file_path: '/tree/screens/A.tsx' }),
    use('Write', { file_path: '/elsewhere/B.tsx' }),
    use('mcp__simulator__tap'),
    use('mcp__quorvane__render_workspace'),
    { type: 'system', subtype: 'compact_boundary' },
  ])
  expect(claude.seen).toEqual([
    { type: 'workspace_changed', paths: ['screens/A.tsx'] },
    { type: 'status', note: 'Read connector: mcp__simulator__tap' },
    { type: 'context_compacted' },
  ])
  const item = (item: object) => ({ type: 'item.completed', item })
  const codex = await read('codex', [
    item({ type: 'file_change', changes: [{ path: 'a.css' }, { path: '../b.css' }, { path: '/tree' }] }),
    item({ type: 'mcp_tool_call', server: 'simulator', tool: 'tap' }),
  ])
  expect(codex.seen).toEqual([
    { type: 'workspace_changed', paths: ['a.css'] },
    { type: 'status', note: 'Read connector: simulator · tap' },
  ])
})

test('counts what the tools report', async () => {
  const codex = await read('codex', [
    { type: 'turn.completed', usage: { input_tokens: 1000, cached_input_tokens: 400, output_tokens: 7 } },
  ])
  expect(codex.reading.usage).toEqual({
    inputTokens: 600,
    cachedTokens: 400,
    outputTokens: 7,
    cacheCreationTokens: 0,
  })
  const usage = { inputTokens: 10, cache_read_input_tokens: 500, cache_creation_input_tokens: 90 }
  const claude = await read('claude', [{ ...done, usage }])
  expect(claude.reading.usage).toMatchObject({ inputTokens: 10, cachedTokens: 500, cacheCreationTokens: 90 })
})

test.each([
  ['', 'A', 'A'],
  ['A', ' ', 'A'],
  ['A', 'A', 'A'],
  ['A', 'A and B', 'A and B'],
  ['A\n\nB', 'B', 'A\n\nB'],
  ['A', 'B', 'A\n\nB'],
])('adds to "%s" the text "%s"', (all, next, whole) => {
  expect(appendText(all, next)).toBe(whole)
})

test.each([
  ['Refused: Authorization: Bearer abc.def', 'Refused: Authorization: Bearer [redacted]'],
  ['run --token abc, then', 'run --token [redacted], then'],
  ['{"api_key":"abc"}', '{"api_key":"[redacted]"}'],
  ['PASSWORD = hunter2; x', 'PASSWORD = [redacted]; x'],
  ['used sk-ant-REDACTED in a task-list', 'used [redacted] in a task-list'],
  ['one\r\n\ntwo ', 'one two'],
  [' \n', 'fallback'],
  ['x'.repeat(2000), 'x'.repeat(1000)],
])('shows %j as one safe line', (given, shown) => {
  expect(nativeError(given, 'fallback')).toBe(shown)
})

test('writes no secret and no source into a trace', () => {
  const deep = { a: { a: { a: { a: { a: { a: 1 } } } } } }
  const traced = { accessToken: 'x', 'x-api-key': 'x', inputTokens: 5, text: 'with SERVER inside', deep }
  expect(traceValue(traced, 'SERVER')).toEqual({
    accessToken: '[redacted]',
    'x-api-key': '[redacted]',
    inputTokens: 5,
    text: 'with [redacted] inside',
    deep: { a: { a: { a: { a: { a: '[truncated]' } } } } },
  })
  expect(traceValue(Array(40).fill(1))).toHaveLength(30)
  expect(traceToolArguments('Edit', { file_path: 'a', old_string: 'é', new_string: '' })).toEqual({
    file_path: 'a',
    oldStringBytes: 2,
    newStringBytes: 0,
  })
})
