import { mkdir, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { expect, it, vi } from 'vitest'
import { eventsOf, playTurn, useTestAgents } from '../testing/run-turn.ts'
import { listCommands } from './commands.ts'

const agents = useTestAgents()
const ENGINES = ['claude', 'codex'] as const

it.each(ENGINES)('lists and runs the commands of %s', async engine => {
  const folder = path.join(agents.home, engine === 'claude' ? '.claude' : '.codex', 'skills/launch')
  await mkdir(folder, { recursive: true })
  await writeFile(
    path.join(folder, 'SKILL.md'),
    '---\nname: launch\ndescription: Launches a boat\n---\nBreak a bottle first.\n',
  )
  vi.stubEnv('PATH', agents.searchPath)
  vi.stubEnv('HOME', agents.home)
  const commands = await listCommands(engine, agents.folder)
  expect(commands).toContainEqual(
    expect.objectContaining({ name: 'launch', description: expect.stringContaining('Launches a boat') }),
  )
  expect(commands.map(({ name }) => name)).not.toContain('compact')

  const { ended } = playTurn(agents, engine, { say: '/launch Tern', message: { isCommand: true } })
  expect(await ended).toEqual({ kind: 'completed' })
  expect(agents.model.heard.at(-1)?.body.includes('Break a bottle first.')).toBe(true)
})

it.each(ENGINES)('compacts a conversation of %s', async engine => {
  const first = playTurn(agents, engine, { say: 'Remember the bottle' })
  await first.ended
  const [session] = eventsOf(first.events, 'session')
  const { events, ended } = playTurn(agents, engine, {
    say: '/compact',
    message: { isCommand: true },
    resume: session!.session,
  })
  expect(await ended).toEqual({ kind: 'completed' })
  expect(eventsOf(events, 'compacted')).toHaveLength(1)
})

it('shows what a command of Claude Code answers by itself', async () => {
  const { events, ended } = playTurn(agents, 'claude', { say: '/context', message: { isCommand: true } })
  expect(await ended).toEqual({ kind: 'completed' })
  expect(eventsOf(events, 'text').at(-1)?.text).toContain('Context Usage')
})
