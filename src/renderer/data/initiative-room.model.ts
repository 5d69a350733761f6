import type {
  ClosingReview,
  Engine,
  InitiativeBuild,
  LedgerAction,
  MissionEvent,
  MissionRecord,
  QueuedMessage,
  RunStatus,
  SetupItem,
} from '@quorvane/api-server'
import { actionTitle, isClosed } from '@quorvane/operating-contracts'
import { formatDateTime } from '../lib/dates.ts'
import {
  inTimeOrder,
  messageAuthor,
  messageExtras,
  type ShownMessage,
  sentAt,
  type TurnFailure,
  turnFailure,
} from './conversation.model.ts'
import type { GraphEvent } from './graph-event.ts'
import {
  artifactKind,
  type InitiativeDesignJob,
  initiativeDesignJobs,
  type LinkedAsset,
  linkedAssets,
  savedBriefs,
} from './initiative-links.model.ts'
import { type InitiativeCommon, missionCommon } from './initiatives.model.ts'
import { recordOf, wordsOf } from './loose.ts'
import type { MissionDecision } from './mission-decision.ts'
import { mapRunPrompt, type RunPrompt } from './run-prompt.model.ts'
import { sameRow } from './same-row.ts'
import { isoTime } from './times.ts'
import { graphTool, toolEntry } from './tool-call.ts'

export interface MissionAuthor {
  engine: Engine
  model: string
  effort?: string
}

export interface MissionDetail extends InitiativeCommon {
  runStatus: RunStatus | null
  lastActivityAt: string
  latestFailure: TurnFailure | null
  closed: boolean
  intakeCompletedAt: string | null
  surface: string | null
  author?: MissionAuthor
  nonGoals: string[]
  next: string
  activity: string
  graph: GraphEvent[]
  /** Of a long conversation only the end is there yet. */
  isBeginningLeft: boolean
  decisions: MissionDecision[]
  artifacts: { id: string; title: string; kind: string }[]
  /** Pictures, films and recordings of the library that belong to it. */
  assets: LinkedAsset[]
  pendingApprovals: number
  pendingPrompts: RunPrompt[]
  queued: QueuedMessage[]
  awaitingFounder: boolean
  designJobs: InitiativeDesignJob[]
  briefs: ReturnType<typeof savedBriefs>
  builds: InitiativeBuild[]
  setup: SetupItem[]
  setupWork: number
  closingReview: (ClosingReview & { releasable: boolean }) | null
  workingDirectory: string | null
}

const EVENT_KINDS = new Map<string, GraphEvent['kind']>([
  ['verdict', 'DECISION'],
  ['approval', 'APPROVAL'],
  ['tool_call', 'EVIDENCE'],
  ['error', 'WARN'],
])

/** What an event reports, by which the room places records in its stream. */
function anchor({ resourceType, resourceId, metadata }: MissionEvent): Partial<GraphEvent> {
  if (!resourceId) return {}
  switch (resourceType) {
    case 'artifact': {
      const version = wordsOf(recordOf(metadata.result).versionId)
      return { href: `/artifacts/${resourceId}${version ? `?v=${version}` : ''}` }
    }
    case 'build':
      return { buildId: resourceId }
    case 'closing_review':
      return { reviewId: resourceId }
    case 'automation':
    case 'observation':
      return { setupRef: { kind: resourceType, id: resourceId } }
    default:
      return {}
  }
}

const eventRow = sameRow((event: MissionEvent): GraphEvent => {
  const isCall = event.type === 'tool_call'
  return {
    id: event.id,
    kind: EVENT_KINDS.get(event.type) ?? 'STATUS',
    label: null,
    at: formatDateTime(event.createdAt),
    title: isCall ? toolEntry(event, null).tool : event.title,
    detail: event.description,
    ref: null,
    href: null,
    ...(isCall && { tool: graphTool(event) }),
    ...(event.isClosed && { isClosed: true }),
    ...anchor(event),
  }
})

const messageRow = sameRow(
  (message: ShownMessage): GraphEvent => ({
    id: message.id,
    kind: 'MSG',
    label: messageAuthor(message),
    at: formatDateTime(sentAt(message)),
    title: message.content,
    detail: null,
    ref: null,
    ...messageExtras(message),
    ...(message.pending && { pending: true }),
  }),
)

export const mapDecision = (
  row: LedgerAction,
  record: Pick<MissionRecord, 'id' | 'title'>,
): MissionDecision => {
  const pending = row.status === 'Pending'
  return {
    id: row.id,
    title: actionTitle(row.kind, row.payload, record.title),
    kind: row.kind,
    status: row.status,
    operationExecution: row.operationExecution,
    at: isoTime(row.decidedAt ?? row.createdAt),
    reason: row.rejectionReason ?? row.resultSummary,
    pending,
    href:
      pending && row.kind === 'approve_initiative_plan' ? `/initiatives/${record.id}/plan/${row.id}` : null,
  }
}

function authorOf({ engineOptions, run }: MissionRecord): MissionAuthor | undefined {
  const model = engineOptions.model ?? run?.capabilities.model
  if (!model) return undefined
  const engine = model.startsWith('deepseek-') ? 'deepseek' : model.startsWith('claude-') ? 'claude' : 'codex'
  return { engine, model, ...(engineOptions.effort && { effort: engineOptions.effort }) }
}

function nextStep({ contract, contractApprovedAt, stage }: MissionRecord): string {
  if (isClosed(stage)) return ''
  if (contract?.target) return `Contract target: ${contract.target}`
  return contractApprovedAt ? '' : 'Continue planning; create the full plan when ready'
}

export function mapMissionDetail(record: MissionRecord): MissionDetail {
  const { run, engineOptions, closingReview } = record
  const common = missionCommon(record)
  const closed = isClosed(record.stage)
  const author = authorOf(record)
  const designJobs = initiativeDesignJobs(record.links)
  const designing = designJobs.some(job => job.status === 'queued' || job.status === 'running')
  const events = record.events.filter(event => run?.status === 'Running' || event.type !== 'thinking')
  const links = new Map(record.links.toReversed().map(link => [link.ref, link]))
  return {
    ...common,
    runStatus: run?.status ?? null,
    lastActivityAt: isoTime(record.updatedAt),
    latestFailure: turnFailure(run),
    closed,
    intakeCompletedAt: engineOptions.intakeCompletedAt,
    surface: engineOptions.surface,
    ...(author && { author }),
    nonGoals: record.nonGoals,
    next: nextStep(record),
    activity: `${run ? `run ${run.status.toLowerCase()} ·` : 'updated'} ${common.updatedAt}`,
    graph: inTimeOrder([
      ...events.map(event => ({ at: event.createdAt, row: eventRow(event) })),
      ...record.messages.map(message => ({ at: sentAt(message), row: messageRow(message) })),
    ]),
    isBeginningLeft: Boolean(record.earlier),
    decisions: record.decisions.map(row => mapDecision(row, record)),
    artifacts: record.artifacts.map(({ id, title }) => ({ id, title, kind: artifactKind(links.get(id)) })),
    assets: linkedAssets(record.links),
    pendingApprovals: record.pendingActionCount,
    pendingPrompts: record.pendingPrompts.map(mapRunPrompt),
    queued: record.queued.map(message => ({ ...message, createdAt: isoTime(message.createdAt) })),
    awaitingFounder:
      (run?.status === 'AwaitingInput' && !designing && !closed) || record.pendingPrompts.length > 0,
    designJobs,
    briefs: savedBriefs(record.links),
    builds: record.builds,
    setup: record.setup,
    setupWork: record.links.filter(
      ({ kind }) => kind === 'workspace_setup_brief' || kind === 'workspace_setup_build',
    ).length,
    closingReview: closingReview && { ...closingReview, releasable: record.stage === 'Verifying' },
    workingDirectory: engineOptions.buildWorkingDirectory ?? engineOptions.workingDirectory,
  }
}
