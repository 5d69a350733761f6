import { expect, it } from 'vitest'
import { missionEvent } from '../testing/records.ts'
import { capBody, graphTool, resultText, toolEntry } from './tool-call.ts'

const call = (toolName: string, args: object | undefined, result?: unknown, more: object = {}) =>
  missionEvent({ type: 'tool_call', title: 'The title', toolName, metadata: { args, result, ...more } })
const FAILED = { isError: true }

it.each<[string, ReturnType<typeof call>, tool: string, meta: string | null, body: string | null]>([
  [
    'a shell command',
    call('codex/shell', { command: 'ls' }, { output: ' a ', exitCode: 2 }, FAILED),
    '$ ls',
    'exit 2',
    'a',
  ],
  [
    'a long command',
    call('codex/shell', { command: 'x'.repeat(200) }, ' \n'),
    `$ ${'x'.repeat(160)}`,
    null,
    null,
  ],
  ['a failed command', call('codex/shell', { command: 'ls' }, 'no', FAILED), '$ ls', 'error', 'no'],
  [
    'a patch',
    call('codex/apply_patch', { changes: [{ kind: 'add', path: '/code/a.ts' }, { path: '/b.ts' }] }),
    'patch · 2 file(s)',
    null,
    'add    a.ts\nupdate /b.ts',
  ],
  ['an empty patch', call('codex/apply_patch', {}), 'patch · 0 file(s)', null, null],
  ['Bash', call('claude/Bash', { command: 'ls', description: 'List' }, 'a'), '$ ls', null, 'List\n\na'],
  ['Bash without a command', call('claude/Bash', {}, 'a'), 'The title', null, 'a'],
  [
    'an edit of nothing',
    call('claude/Edit', { file_path: '/code/src/a.ts', old_string: '', new_string: 'x\ny' }),
    'edit src/a.ts',
    null,
    '- \n+ x\n+ y',
  ],
  [
    'a write',
    call('claude/Write', { file_path: '/codex/a', content: 'text' }),
    'write /codex/a',
    null,
    'text',
  ],
  [
    'a read',
    call('claude/Read', { file_path: '/code/a', offset: 5 }, 'text'),
    'read a',
    'from line 5',
    'text',
  ],
  [
    'a search',
    call('claude/Grep', {}, [{ text: 'one' }, { n: 1 }]),
    'grep The title',
    null,
    'one\n{\n  "n": 1\n}',
  ],
  [
    'a sub-agent',
    call('claude/Task', { subagent_type: 'explorer', prompt: 'Look' }, 'Found'),
    '→ explorer',
    null,
    'Look\n\n── result ──\nFound',
  ],
  ['an unknown claude tool', call('claude/constructor', { a: 1 }), 'The title', null, '{\n  "a": 1\n}'],
  [
    'a connected server',
    call('linear/create', { a: 1 }, 'ok'),
    'The title',
    null,
    '{\n  "a": 1\n}\n\n── result ──\nok',
  ],
  ['a tool that is silent', call('linear/ping', undefined), 'The title', null, null],
])('writes the row of %s', (_, event, tool, meta, body) => {
  expect(toolEntry(event, '/code')).toEqual({ tool, meta, body })
})

it('keeps full paths where no folder is given, and puts a description before the raw call', () => {
  expect(toolEntry(call('claude/Read', { file_path: '/code/a' }), null).tool).toBe('read /code/a')
  const described = { ...call('linear/create', undefined, 'ok'), description: 'Creates an issue' }
  expect(toolEntry(described, null).body).toBe('Creates an issue\n\n── result ──\nok')
})

it('says what it cuts', () => {
  expect(capBody('x'.repeat(8000))).toHaveLength(8000)
  expect(capBody(` ${'x'.repeat(8001)} `)).toBe(`${'x'.repeat(8000)}\n\n… truncated (1 more characters)`)
})

it('reads a result of any shape', () => {
  expect([null, 'a', { value: 'b' }, { output: 'c' }, 4, [null]].map(resultText)).toEqual([
    '',
    'a',
    'b',
    'c',
    '4',
    'null',
  ])
})

it('keeps the whole call for the stream, older records included', () => {
  const wrapped = (summary: string, more = {}) => graphTool(call('t', { a: 1 }, { summary, ...more }))
  expect(wrapped('{"output":"done","exitCode":0}')).toEqual({
    name: 't',
    input: '{\n  "a": 1\n}',
    output: 'done',
    status: 'exit 0',
  })
  expect(wrapped('not JSON', { truncated: true, isError: true })).toMatchObject({
    output: 'not JSON\n\n… output truncated when captured',
    status: 'error',
  })
  expect(graphTool(missionEvent())).toEqual({ name: 'Tool call', input: null, output: null, status: null })
})
