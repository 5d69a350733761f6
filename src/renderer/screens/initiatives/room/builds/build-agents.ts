// What an initiative's Builds say of themselves wherever they are shown.
import type { AgentLine, BuildAgent, InitiativeBuild } from '@quorvane/api-server'
import { counted } from '../../../../lib/counted.ts'

export const isRunning = ({ runStatus }: Pick<InitiativeBuild, 'runStatus'>) => runStatus === 'Running'

/** A held Build doesn't count as running, though its turn may still be. */
export const isAtWork = (build: Pick<InitiativeBuild, 'runStatus' | 'held'>) =>
  isRunning(build) && !build.held

export const progressOf = ({ done, total }: InitiativeBuild) =>
  total > 0 ? `${done} of ${total} tasks` : 'No tasks yet'

export const stepsOf = ({ steps }: BuildAgent) => counted(steps, 'step')

export const activeCount = (agents: readonly BuildAgent[]) => agents.filter(agent => agent.running).length

const SUBAGENTS_SHOWN = 2

/** The leads, then the newest subagents, those at work first. */
export function shownAgents(agents: readonly BuildAgent[]): BuildAgent[] {
  const newest = agents.filter(agent => agent.role === 'subagent').toReversed()
  const atWorkFirst = newest.toSorted((a, b) => Number(b.running) - Number(a.running))
  return [...agents.filter(agent => agent.role === 'lead'), ...atWorkFirst.slice(0, SUBAGENTS_SHOWN)]
}

export const latestLine = ({ agents }: InitiativeBuild) =>
  agents.find(agent => agent.role === 'lead')?.lines.at(-1)

export const roleLine = ({ role, spawnedBy }: BuildAgent) =>
  role === 'lead' ? 'Lead agent' : `Subagent · spawned by ${spawnedBy ?? 'Builder'}`

const MARKS: Record<AgentLine['kind'], string> = {
  say: '·',
  edit: '±',
  run: '$',
  spawn: '↳',
  done: '✓',
  fail: '✗',
}

export const lineText = ({ kind, text }: AgentLine) => `${MARKS[kind]} ${text}`

/** Why a Build doesn't go on; null while nothing holds it. */
export function holdNote(build: InitiativeBuild): string | null {
  if (build.held) return 'Held while the plan change awaits your decision.'
  if (build.waitsFor?.length) return `Begins by itself after: ${build.waitsFor.join('; ')}`
  return build.blocked.length > 0 && !isRunning(build) ? `Blocked: ${build.blocked.join('; ')}` : null
}
