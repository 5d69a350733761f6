// Failures of every day, each with a sentence that says what to do.
import { rm, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { describe, expect, it } from 'vitest'
import { playTurn, useTestAgents } from '../testing/run-turn.ts'
import { otherFailure } from './failure.ts'

const agents = useTestAgents()
const ENGINES = ['claude', 'codex'] as const

describe.each(ENGINES)('%s', engine => {
  const resets = new Date('2030-05-06T09:30:00')
  it.each([
    ['limit-reached', { limitUntil: resets }, /^You have reached your .* limit\. It resets Mon,? 9:30/],
    ['signed-out', { refuse: 401, message: 'Token expired' }, /is signed out\. Sign in/],
    ['model-unavailable', { refuse: 404, message: 'model: not found' }, /doesn’t offer this model/],
    ['session-gone', 'an old session', /no longer has this conversation/],
    ['folder-gone', 'no folder', /working folder is no longer on this device/],
    ['other', { say: '' }, /ended without an answer/],
  ])('says what to do: %s', async (reason, cause, message) => {
    if (typeof cause === 'object') agents.model.on('Begin', ...Array(12).fill(cause))
    if (cause === 'no folder') await rm(agents.folder, { recursive: true })
    const resume = cause === 'an old session' ? '01a2ab73-cc35-4431-9640-08fbdf9a3d72' : null
    const { ended } = playTurn(agents, engine, { say: 'Begin', resume })
    expect(await ended).toEqual({
      kind: 'failed',
      reason,
      message: expect.stringMatching(message),
      ...(reason === 'limit-reached' && { until: resets.toISOString() }),
    })
  })
})

it.each([
  ['claude', "error: unknown option '--effort'"],
  ['codex', "error: unrecognized subcommand 'app-server'"],
] as const)('says that %s is outdated when it doesn’t know how it is started', async (engine, complaint) => {
  const script = `#!/bin/sh\n[ "$1" = --version ] && echo 9.0.0 && exit\necho "${complaint}" >&2\nexit 2\n`
  await writeFile(path.join(agents.searchPath.split(':')[0]!, engine), script)
  const { ended } = playTurn(agents, engine, { say: 'Begin' })
  expect(await ended).toMatchObject({ kind: 'failed', reason: 'outdated' })
})

it('tells a dying tool’s last words without the codes that colour them', () =>
  expect(otherFailure('codex', 'thread 3\n\u001b[31mERROR\u001b[0m out of memory\u001b[K')).toMatchObject({
    message: 'Codex stopped: ERROR out of memory.',
  }))

it('says that there is no connection, after half a minute of trying', async () => {
  await agents.model.close()
  const turns = ENGINES.map(engine => playTurn(agents, engine, { say: 'Begin' }).ended)
  for (const end of await Promise.all(turns)) {
    const message = expect.stringMatching(/can’t reach its service\. Check your connection/)
    expect(end).toEqual({ kind: 'failed', reason: 'offline', message })
  }
})
