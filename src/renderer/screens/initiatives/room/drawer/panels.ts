// Which panels the drawer has, what waits for the founder, and what a link into the room opens.

import { isDiscussion } from '@quorvane/operating-contracts'
import type { InitiativeDesignJob } from '../../../../data/initiative-links.model.ts'
import type { MissionDetail } from '../../../../data/initiative-room.model.ts'
import { isRunning } from '../builds/build-agents.ts'
import { designDrawer } from '../design-jobs.ts'
import { isIntake } from '../surface.ts'

export type Panel =
  | 'Needs attention'
  | 'Setup'
  | 'Notes'
  | 'Goals'
  | 'Summary'
  | 'Status'
  | 'Tasks'
  | 'Builds'
  | 'Observations'
  | 'Artifacts'
  | 'Decisions'

const INITIATIVE: Panel[] = [
  'Goals',
  'Summary',
  'Status',
  'Tasks',
  'Builds',
  'Observations',
  'Artifacts',
  'Decisions',
]
const DISCUSSION: Panel[] = ['Notes', 'Goals', 'Status', 'Artifacts']

/** All but "Needs attention", which is there only while something does. */
export function panelsOf(mission: MissionDetail): Panel[] {
  if (!isDiscussion(mission.surface)) return INITIATIVE
  return isIntake(mission) || mission.setupWork > 0 ? ['Setup', ...DISCUSSION] : DISCUSSION
}

/** Nothing waits for the founder in what they closed. */
export const blockedTasks = ({ builds, closed }: Pick<MissionDetail, 'builds' | 'closed'>) =>
  (closed ? [] : builds)
    .filter(build => !isRunning(build))
    .flatMap(build => build.blocked.map(task => ({ task, build })))

type Designs = Pick<MissionDetail, 'designJobs' | 'closed'>

function placeOf(job: InitiativeDesignJob, { designJobs, closed }: Designs): Panel {
  const panel = designDrawer(job, designJobs)
  return closed && panel === 'Needs attention' ? 'Artifacts' : panel
}

export const designsIn = (panel: Panel, mission: Designs) =>
  mission.designJobs.filter(job => placeOf(job, mission) === panel)

export const attentionCount = (mission: MissionDetail, pendingDecisions: number) =>
  pendingDecisions +
  mission.pendingPrompts.length +
  blockedTasks(mission).length +
  designsIn('Needs attention', mission).length

export type ReviewTarget = { panel: Panel; verdict?: true } | { buildId: string }

/** What the address `?review=…` opens; null while the record doesn't hold it (yet). */
export function reviewTarget(review: string, mission: MissionDetail): ReviewTarget | null {
  // The link outlives the verdict: after a reload there is nothing left to judge.
  if (review === 'initiative-verdict' && !mission.closed) return { panel: 'Summary', verdict: true }
  if (review === 'initiative-signals' || review === 'initiative-verdict') return { panel: 'Summary' }
  if (review.startsWith('action-') || review === 'initiative-blockers' || review === 'attention')
    return { panel: 'Needs attention' }
  const build = mission.builds.find(({ id }) => review === `build-${id}`)
  if (build) return { buildId: build.id }
  const job = mission.designJobs.find(({ jobId }) => review === `design-${jobId}`)
  return job ? { panel: placeOf(job, mission) } : null
}
