import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { describe, expect, test, vi } from 'vitest'
import { ADA } from '../testing/fake-api.ts'
import { startApplication, temporaryFolder } from '../testing/start-application.ts'
import { createFileLog, installFileLog } from './file-log.ts'
import { redact } from './redaction.ts'
import { renderDiagnostics } from './report.ts'

const UUID = 'b7e6ee3c-3e51-4c3c-9d0e-6f1f7f0f4a11'

test.each([
  ['at /home/ada/work', 'at ~/work'],
  ['token=abc rest', 'token=[redacted] rest'],
  ['Password : hunter2', 'Password : [redacted]'],
  ['API-KEY=abc', 'API-KEY=[redacted]'],
  ['bearer abc', 'bearer abc'],
  ['access_token=abc&x', 'access_token=[redacted]'],
  ['{"sessionToken":"a b","status":"ok"}', '{"sessionToken":[redacted],"status":"ok"}'],
  ["'secret': 'it\\'s'", "'secret': [redacted]"],
  ['{\\"token\\":\\"abc\\"} next', '{\\"token\\":[redacted] next'],
  ['tokens used: 12', 'tokens used: 12'],
  ['Token:\nnext line', 'Token:\nnext line'],
  ['sk-12345678', '[redacted]'],
  ['Bearer eyJhbGciOiJIUzI1.eyJzdWIiOiIxMjM0.SflKxwRJSMeKKF2QT4', 'Bearer [redacted]'],
  ['0123456789abcdef0123456789abcdef', '[redacted]'],
  [`x${'y'.repeat(39)}`, '[redacted]'],
  [`Device ${UUID}`, `Device ${UUID}`],
  ['quorvane-studio://set-1/', 'quorvane-studio://set-1/'],
])('%s becomes %s', (text, expected) => {
  expect(redact(text, '/home/ada')).toBe(expected)
})

test('the report reads line by line', () => {
  const text = renderDiagnostics({
    appVersion: '1.2.3',
    platform: 'linux',
    osVersion: '6.1',
    arch: 'x64',
    apiOrigin: 'https://api.example',
    deviceId: UUID,
    runnerStatus: 'connected',
    runnerBusy: true,
    keepAwake: false,
    updateState: { status: 'available', nextVersion: '2.0.0' },
    logPath: '(no log file)',
    homeDir: '',
    now: new Date(0),
    probes: [
      { engine: 'claude', state: 'ready', version: '2.1', path: '/bin/claude', detail: 'Ready.' },
      { engine: 'codex', state: 'missing', detail: 'Not installed.' },
    ],
    recentRuns: [
      { id: 'r1', createdAt: '2026-01-02T03:04:05Z', provider: 'claude', status: 'Running' },
      {
        id: 'r2',
        createdAt: '2026-01-02T03:04:05Z',
        finishedAt: '2026-01-02T04:00:00.000Z',
        provider: 'codex',
        triggerSource: 'founder',
        status: 'Failed',
        exitReason: 'error',
        error: 'It broke.',
      },
    ],
  })
  expect(text).toBe(`Quorvane diagnostics · 1970-01-01T00:00:00.000Z
App 1.2.3 · linux 6.1 (x64)
API https://api.example
Device ${UUID}
Runner connected · busy · keep awake off
Update available → 2.0.0
Log (no log file)

CLIs
- claude: ready 2.1 at /bin/claude
  Ready.
- codex: missing
  Not installed.

Recent runs
- 2026-01-02T03:04:05.000Z claude Running finished - r1
- 2026-01-02T03:04:05.000Z codex/founder Failed (error) finished 2026-01-02T04:00:00.000Z r2
  It broke.`)
})

describe('copying the report', () => {
  test.each([
    [undefined, () => Response.json({}), 'unavailable: Sign in and open a workspace first.'],
    ['northwind', () => new Response(null, { status: 403 }), 'unavailable: The API answered 403.'],
    ['northwind', () => Response.json({}), 'unavailable: The API answered in an unexpected shape.'],
    ['northwind', () => Promise.reject(new Error('No route')), 'unavailable: No route'],
    ['northwind', () => Response.json({ result: { data: [] } }), 'none'],
  ])('for %s', async (slug, answer, expected) => {
    const { signIn, invoke, api, clipboard } = await startApplication()
    await signIn(ADA)
    api.instead.set('/trpc/listRecentRuns', answer)
    const { bytes } = await invoke<{ bytes: number }>('diagnostics:copy', slug)
    expect(clipboard.text).toMatch(new RegExp(`\n- ${expected.replaceAll('.', '\\.')}$`))
    expect(clipboard.text).toContain(`Device ${UUID}`)
    expect(bytes).toBe(clipboard.text.length)
  })
})

describe('the log file', () => {
  const LIMIT = 2_097_152
  const contents = (dir: string) =>
    Object.fromEntries(
      readdirSync(dir)
        .sort()
        .map(name => [name, readFileSync(path.join(dir, name), 'utf8').trim().slice(-1)]),
    )

  test.each([
    [
      'at the limit',
      LIMIT,
      { 'quorvane.log': 'z', 'quorvane.log.1': 'x', 'quorvane.log.3': '2', 'quorvane.log.5': '4' },
    ],
    [
      'below it',
      LIMIT - 1,
      { 'quorvane.log': 'z', 'quorvane.log.2': '2', 'quorvane.log.4': '4', 'quorvane.log.5': '5' },
    ],
  ])('rotates %s, over any gap', (_name, size, expected) => {
    const dir = temporaryFolder()
    for (const age of [2, 4, 5]) writeFileSync(path.join(dir, `quorvane.log.${age}`), String(age))
    writeFileSync(path.join(dir, 'quorvane.log'), 'x'.repeat(size))
    createFileLog(dir).write('info', 'z')
    expect(contents(dir)).toEqual(expected)
  })

  test('mirrors the console', () => {
    const dir = path.join(temporaryFolder(), 'made/for/it')
    const printed = vi.fn()
    const output = { ...console, log: printed, warn: printed, error: printed }
    const log = installFileLog(dir, output)
    const cycle: Record<string, unknown> = {}
    cycle.self = cycle
    output.log('one', { two: 3 }, undefined, cycle)
    output.error(Object.assign(new Error('broken'), { stack: 'broken\n  at here' }))
    const lines = readFileSync(log.path, 'utf8').replaceAll(/^\d{4}-\d\d-\d\dT[\d:.]{12}Z /gm, '')
    expect(lines).toBe(
      `info  Quorvane main process started (pid ${process.pid})\ninfo  one {"two":3}  [object Object]\nerror broken\n  at here\n`,
    )
    expect(printed).toHaveBeenCalledTimes(2)
    expect(statSync(log.path).mode & 0o777).toBe(0o600)
  })
})
