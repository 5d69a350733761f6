// Helpers of an agent, files that come with a message, and the founder's plan.
import { execFileSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import path from 'node:path'
import { expect, it, vi } from 'vitest'
import { eventsOf, playTurn, useTestAgents } from '../testing/run-turn.ts'
import { preparePlace } from './place.ts'

const agents = useTestAgents()
const ENGINES = ['claude', 'codex'] as const

const PIXEL =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

it.each([
  [
    'claude',
    { tool: 'Agent', input: { description: 'scout', subagent_type: 'Explore', prompt: 'Look for leaks' } },
  ],
  [
    'codex',
    {
      tool: 'collaboration.spawn_agent',
      input: { task_name: 'scout', message: 'Look for leaks', fork_turns: 'none' },
    },
  ],
] as const)('tells what helpers of %s do', async (engine, spawn) => {
  agents.model.on('Look for leaks', { say: 'One leak.' })
  const wait = { tool: 'collaboration.wait_agent', input: {} }
  agents.model.on('Check the hull', spawn, ...(engine === 'codex' ? [wait] : []), { say: 'All checked.' })
  const { ended, events } = playTurn(agents, engine, { say: 'Check the hull' })
  expect(await ended).toEqual({ kind: 'completed' })
  const [begun, done, ...others] = eventsOf(events, 'sub-agent')
  expect(begun).toMatchObject({ name: 'scout', spawnedBy: null, running: true })
  expect(done).toEqual({ ...begun, running: false })
  expect(others).toEqual([])
  expect(eventsOf(events, 'text').filter(({ agent }) => agent)).toMatchObject([
    { agent: begun?.id, text: 'One leak.' },
  ])
})

it.each(ENGINES)('hands %s pictures and files, and says how much of the plan is used', async engine => {
  const [picture, list] = ['hull.png', 'parts.csv'].map(name => path.join(agents.home, name)) as [
    string,
    string,
  ]
  await writeFile(picture, Buffer.from(PIXEL, 'base64'))
  await writeFile(list, 'keel,1\n')
  agents.model.on(
    'Look at these',
    engine === 'claude' ? { tool: 'Read', input: { file_path: list } } : { run: `cat ${list}` },
  )
  const { ended, events, prompts } = playTurn(agents, engine, {
    say: 'Look at these',
    message: {
      attachments: [
        { path: picture, mediaType: 'image/png', name: 'hull.png' },
        { path: list, mediaType: 'text/csv', name: 'parts.csv' },
      ],
    },
  })
  expect(await ended).toEqual({ kind: 'completed' })
  expect(prompts).toEqual([])
  const { body, results } = agents.model.heard.at(-1)!
  expect([body.includes(PIXEL), body.includes(list)]).toEqual([true, true])
  expect(results[0]).toContain('keel,1')
  expect(eventsOf(events, 'plan-limits').at(-1)?.windows[0]).toMatchObject({
    label: 'current',
    usedPercent: 42,
  })
})

it('gives what an agent starts a temporary folder that goes with the turn', async () => {
  vi.stubEnv('PATH', agents.searchPath)
  const { environment, temporary, clear } = await preparePlace({
    engine: 'claude',
    folder: agents.folder,
    tools: [],
  })
  const found = execFileSync(process.execPath, ['-p', 'os.tmpdir()'], { env: environment, encoding: 'utf8' })
  expect(found.trim()).toBe(temporary)
  await clear()
  expect(existsSync(temporary)).toBe(false)
})
