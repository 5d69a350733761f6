import type {
  MissionLink,
  MissionRecord,
  MissionStage,
  MissionSummary,
  TaskProgress,
} from '@quorvane/api-server'
import { isClosed } from '@quorvane/operating-contracts'
import type { GraphEvent } from './graph-event.ts'
import type { MissionDecision } from './mission-decision.ts'
import type { RunPrompt } from './run-prompt.model.ts'
import { age } from './times.ts'

export type InitiativeStage = 'Plan' | 'Execute' | 'Release' | 'Observe'

const STAGES = new Map<string, InitiativeStage>([
  ['Discovering', 'Plan'],
  ['Proposed', 'Plan'],
  ['Approved', 'Plan'],
  ['Reopened', 'Plan'],
  ['Executing', 'Execute'],
  ['Verifying', 'Execute'],
  ['RollingOut', 'Release'],
])

export const stageToBoard = (stage: MissionStage | (string & {})): InitiativeStage =>
  STAGES.get(stage) ?? 'Observe'

/** Being worked on, as the home screen and the rail count it. */
export const inMotion = ({ stage }: { stage: InitiativeStage }) => stage === 'Execute' || stage === 'Release'

const TITLE_FROM_OBJECTIVE = 80

export interface InitiativeCommon {
  id: string
  title: string
  objective: string
  outcome: string
  stage: InitiativeStage
  /** The stage, or how it ended. */
  standing: InitiativeStage | 'Resolved' | 'Abandoned'
  /** An age such as "4h", not a time. */
  updatedAt: string
}

export const missionCommon = (row: MissionSummary | MissionRecord): InitiativeCommon => ({
  id: row.id,
  title: row.title || row.objective.slice(0, TITLE_FROM_OBJECTIVE),
  objective: row.objective,
  outcome: row.outcome ?? '',
  stage: stageToBoard(row.stage),
  standing: row.stage === 'Resolved' || row.stage === 'Abandoned' ? row.stage : stageToBoard(row.stage),
  updatedAt: age(row.updatedAt),
})

/** A card of the board. It carries the room's own fields empty, so that one shape serves both. */
export interface BoardMission extends InitiativeCommon {
  summary: string | null
  surface: string | null
  activity: string
  closed: boolean
  working: boolean
  taskProgress: TaskProgress | null
  runningBuilds: number
  /** Questions and permissions that its turn waits for, or the one reply without which its agent can't go on. */
  pendingPromptCount: number
  lastReply: string | null
  artifacts: { id: string; title: string; kind: string }[]
  pendingApprovals: number
  /** Tasks of the plan that only the founder can go on with. */
  ownTasks: number
  tasksInReview: MissionSummary['tasksInReview']
  /** Its newest design, when that waits for a look. */
  pendingDesigns: number
  /** Its latest turn broke off. */
  failed: boolean
  nonGoals: string[]
  graph: GraphEvent[]
  decisions: MissionDecision[]
  pendingPrompts: RunPrompt[]
  next: string
}

const cardArtifact = ({ ref, title, kind }: MissionLink) => ({ id: ref, title: title || kind, kind })

export function mapBoardMission(row: MissionSummary): BoardMission {
  const common = missionCommon(row)
  const turn = row.latestRun?.status
  const working = turn === 'Queued' || turn === 'Running' || row.runningBuilds > 0
  const designing = row.designJobs.some(({ status }) => status === 'queued' || status === 'running')
  // What a closed one left open waits for nobody. What is asked since then does.
  const closed = isClosed(row.stage)
  const awaitsWords = !closed && turn === 'AwaitingInput' && !designing
  const quietFor = common.updatedAt === 'now' ? 'Just now' : `${common.updatedAt} ago`
  return {
    ...common,
    summary: row.summary,
    surface: row.surface,
    activity: working ? 'Working' : quietFor,
    closed,
    working,
    taskProgress: closed && row.tasks ? { ...row.tasks, waiting: 0, blocked: 0 } : row.tasks,
    runningBuilds: row.runningBuilds,
    pendingPromptCount: (row.pendingPrompts || Number(awaitsWords)) + row.buildsAwaitingReply.length,
    lastReply: row.lastReply,
    artifacts: row.links.map(cardArtifact),
    pendingApprovals: row.pendingDecisions,
    ownTasks: closed ? 0 : row.ownTasks.length,
    tasksInReview: row.tasksInReview,
    pendingDesigns: !closed && row.designJobs[0]?.status === 'review' ? 1 : 0,
    failed: !closed && turn === 'Failed',
    nonGoals: [],
    graph: [],
    decisions: [],
    pendingPrompts: [],
    next: '',
  }
}
