import type { BuildAgent, InitiativeBuild } from '@quorvane/api-server'
import { expect, it } from 'vitest'
import { holdNote, isAtWork, progressOf, roleLine, shownAgents } from './build-agents.ts'

const agent = (id: string, role: BuildAgent['role'], running = false): BuildAgent => ({
  id,
  name: id,
  role,
  running,
  steps: 0,
  lines: [],
})
const build = (own: Partial<InitiativeBuild>) =>
  ({ runStatus: null, held: false, blocked: [], done: 0, total: 0, ...own }) as InitiativeBuild

it('shows the lead and the two newest subagents, those at work first', () => {
  const agents = [
    agent('a', 'subagent', true),
    agent('lead', 'lead'),
    agent('b', 'subagent', true),
    agent('c', 'subagent', true),
    agent('d', 'subagent'),
  ]
  expect(shownAgents(agents).map(({ id }) => id)).toEqual(['lead', 'c', 'b'])
})

it.each([
  [build({}), 'No tasks yet'],
  [build({ done: 1, total: 1 }), '1 of 1 tasks'],
])('counts tasks', (one, text) => expect(progressOf(one)).toBe(text))

it.each([
  [build({ held: true, runStatus: 'Running' }), false, 'Held while the plan change awaits your decision.'],
  [build({ blocked: ['Keys', 'Data'] }), false, 'Blocked: Keys; Data'],
  [build({ blocked: ['Keys'], runStatus: 'Running' }), true, null],
  [build({ waitsFor: ['Prices', 'Letters'] }), false, 'Begins by itself after: Prices; Letters'],
])('says what holds a Build', (one, atWork, note) => {
  expect(isAtWork(one)).toBe(atWork)
  expect(holdNote(one)).toBe(note)
})

it('names who started a subagent', () => {
  expect(roleLine(agent('a', 'subagent'))).toBe('Subagent · spawned by Builder')
  expect(roleLine({ ...agent('a', 'subagent'), spawnedBy: 'Lead' })).toBe('Subagent · spawned by Lead')
})
