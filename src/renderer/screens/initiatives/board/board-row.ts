import type { BoardMission } from '../../../data/initiatives.model.ts'
import type { Tone } from '../../../lib/tone.ts'

/** What waits for the founder, in the order in which it should be done. */
export function needs(mission: BoardMission): { label: string; tone: Tone }[] {
  const { pendingApprovals, pendingPromptCount, pendingDesigns, taskProgress, ownTasks, failed } = mission
  const waits: [number, string, Tone][] = [
    [pendingApprovals, 'to approve', 'amb'],
    [pendingPromptCount, 'to answer', 'amb'],
    [(taskProgress?.waiting ?? 0) + pendingDesigns, 'to review', 'amb'],
    [ownTasks, 'to do', 'amb'],
    [taskProgress?.blocked ?? 0, 'blocked', 'crit'],
  ]
  const chips = waits.flatMap(([count, what, tone]) => (count > 0 ? { label: `${count} ${what}`, tone } : []))
  return failed ? [...chips, { label: 'Failed', tone: 'crit' }] : chips
}

export const needsFounder = (mission: BoardMission) =>
  mission.stage === 'Release' || needs(mission).length > 0

/** What it is for, unless the title already says it. */
export function purpose({ title, summary, outcome, objective }: BoardMission): string | null {
  if (summary || outcome) return summary || outcome
  const known = title.replace(/(…|\.\.\.)$/, '').trim()
  return objective.trim().startsWith(known) ? null : objective
}

/** Those of one view; what needs the founder stands first. */
export function shownOnBoard(missions: readonly BoardMission[], closed: boolean): BoardMission[] {
  const shown = missions.filter(mission => mission.closed === closed)
  if (closed) return shown
  return [...shown.filter(needsFounder), ...shown.filter(mission => !needsFounder(mission))]
}
