// What the home screen makes of the board, the queue and the company's documents. The decision queue stands above
// it, so what can be decided there is not repeated here.
import type {
  ActionRecord,
  BuildSessionSummary,
  MissionSummary,
  QueueRow,
  Trouble,
} from '@quorvane/api-server'
import { DESIGNING, payloadOf, readAction, standsStill } from '@quorvane/operating-contracts'
import { reviewWords } from '@shared/studio/review-words.ts'
import { type BoardMission, isClosed, isDiscussion, mapBoardMission } from '../../data/initiatives.model.ts'
import { workspaceIntake } from '../../data/workspace-setup.model.ts'
import { counted } from '../../lib/counted.ts'

export interface AttentionItem {
  id: string
  kind: 'setup' | 'trouble' | 'cx' | 'design' | 'reply' | 'review' | 'task' | 'blocked'
  title: string
  detail: string
  context?: string
  href: string
  actionLabel: string
  tone: 'amb' | 'crit'
  /** Each thing that the item counts, in its own place. */
  parts?: { id: string; title: string; href: string; actionLabel: string }[]
}

export interface CicOverview {
  attention: AttentionItem[]
  inProgress: BoardMission[]
}

/** `company` is null until its documents are known. */
export function buildCicOverview(
  missions: readonly MissionSummary[],
  queue: readonly QueueRow[],
  company: { hasProfile: boolean } | null,
  builds: readonly BuildSessionSummary[] = [],
  troubles: readonly Trouble[] = [],
): CicOverview {
  const open = missions.filter(row => !isClosed(row.stage) && !isDiscussion(row.surface))
  const decides = new Set(queue.flatMap(row => (row.kind === 'action' && row.missionId) || []))
  // The queue shows them itself.
  const designs = new Set(queue.flatMap(row => (row.kind === 'design' ? `design-${row.jobId}` : [])))
  const prompting = new Set(queue.flatMap(row => (row.kind === 'prompt' && row.prompt.build?.id) || []))
  // The rows above name those of initiatives that go on.
  const isNamed = ({ initiative }: BuildSessionSummary) => open.some(({ id }) => id === initiative?.id)
  const awaited = new Set(
    builds.flatMap(({ status, initiative }) => (status === 'FAILED' && initiative?.id) || []),
  )
  const asking = builds.filter(
    build => build.status === 'AWAITING_INPUT' && !isNamed(build) && !prompting.has(build.id),
  )
  return {
    attention: [
      ...setup(missions, company),
      ...troubles.map(lasting),
      ...support(queue),
      ...open
        .flatMap(row => {
          const items = attentionOf(row, decides.has(row.id))
          const isNamed = items.length > 0 || decides.has(row.id) || awaited.has(row.id)
          return !isNamed && standsStill(row) ? [left(row)] : items
        })
        .filter(({ id }) => !designs.has(id)),
      ...asking.map(build => ({ ...replyToBuild(build), ...contextOf(build) })),
      ...builds.filter(({ status }) => status === 'FAILED').map(failedBuild),
    ],
    inProgress: open.filter(row => row.latestRun?.status !== 'Failed').map(mapBoardMission),
  }
}

function setup(
  missions: readonly MissionSummary[],
  company: { hasProfile: boolean } | null,
): AttentionItem[] {
  const intake = workspaceIntake([...missions])
  // Home opens only after the setup; what an agent asks later is no part of it, once the company is written down.
  if (intake?.completed || company?.hasProfile || !(intake?.started || company)) return []
  const words = intake?.discussionId
    ? {
        title: 'Finish setup',
        detail: 'Intake is reading what you connected and setting this workspace up.',
        href: '/setup',
        actionLabel: 'Open setup',
      }
    : {
        title: 'Start intake',
        detail: 'Connect your code and data, then intake reads them and writes your company’s context.',
        href: '/connect',
        actionLabel: 'Connect and start',
      }
  return [{ id: 'company-setup', kind: 'setup', tone: 'amb', ...words }]
}

function support(queue: readonly QueueRow[]): AttentionItem[] {
  const about = queue.filter((row): row is ActionRecord => row.kind === 'action' && row.caseId !== null)
  if (!about.length) return []
  return [
    {
      id: 'cx-reviews',
      kind: 'cx',
      title: `${about.length} customer support actions need review`,
      context: 'Customer operations',
      detail: 'Review each exact reply or repair in its customer case.',
      href: '/operations',
      actionLabel: 'Open support inbox',
      tone: 'amb',
      parts: about.map(({ id, type, payload, caseId, caseTitle }) => {
        const command = payloadOf(readAction(type, payload), 'act_on_case')?.toolInput.command
        return {
          id,
          title: caseTitle || 'Customer case',
          href: `/operations/cases/${caseId}?review=action-${id}`,
          actionLabel: command?.kind === 'send_reply' ? 'Review support reply' : 'Review support action',
        }
      }),
    },
  ]
}

const lasting = ({ route, ...trouble }: Trouble): AttentionItem => ({
  ...trouble,
  kind: 'trouble',
  href: route,
  tone: 'crit',
})

const replyToBuild = ({ id, title }: { id: string; title: string }): AttentionItem => ({
  id: `reply-${id}`,
  kind: 'reply',
  title,
  detail: 'This Build is waiting for your reply to continue.',
  href: `/build/${id}`,
  actionLabel: 'Reply',
  tone: 'amb',
})

const contextOf = ({ initiative }: BuildSessionSummary) => initiative && { context: initiative.title }

const failedBuild = (build: BuildSessionSummary): AttentionItem => ({
  id: `blocked-${build.id}`,
  kind: 'blocked',
  title: build.title,
  ...contextOf(build),
  detail: build.failure?.trim() || 'This Build failed before finishing.',
  href: `/build/${build.id}`,
  actionLabel: 'Open Build',
  tone: 'crit',
})

const left = ({ id, title, objective, tasks }: MissionSummary): AttentionItem => ({
  id: `left-${id}`,
  kind: 'reply',
  title: title || objective,
  detail: `Nothing is under way here, and the plan has ${counted(tasks!.total - tasks!.done, 'task')} left. Say how to go on.`,
  href: `/initiatives/${id}`,
  actionLabel: 'Go on',
  tone: 'amb',
})

function attentionOf(row: MissionSummary, hasDecision: boolean): AttentionItem[] {
  const title = row.title || row.objective
  const room = `/initiatives/${row.id}`
  const [design] = row.designJobs
  const { waiting = 0, blocked = 0 } = row.tasks ?? {}
  const failed = row.latestRun?.status === 'Failed'
  const items: AttentionItem[] = []
  if (design?.status === 'review')
    items.push({
      id: `design-${design.jobId}`,
      kind: 'design',
      title: design.title,
      context: title,
      detail:
        reviewWords(design.summary ?? '') || 'Your design is ready to review before implementation starts.',
      href: `${room}?review=design-${encodeURIComponent(design.jobId)}`,
      actionLabel: 'Review design',
      tone: 'amb',
    })
  const awaitsWords =
    row.latestRun?.status === 'AwaitingInput' &&
    !row.pendingPrompts &&
    !row.runningBuilds &&
    !DESIGNING.includes(design?.status ?? '') &&
    !hasDecision
  if (awaitsWords)
    items.push({
      id: `reply-${row.id}`,
      kind: 'reply',
      title,
      detail: 'Quorvane is waiting for your reply to continue.',
      href: room,
      actionLabel: 'Reply',
      tone: 'amb',
    })
  items.push(...row.buildsAwaitingReply.map(build => ({ ...replyToBuild(build), context: title })))
  if (waiting)
    items.push({
      id: `review-${row.id}`,
      kind: 'review',
      title,
      detail:
        waiting === 1
          ? 'A task is in review and waits on you.'
          : `${waiting} tasks are in review and wait on you.`,
      href: room,
      actionLabel: 'Review',
      tone: 'amb',
    })
  for (const task of row.ownTasks)
    items.push({
      id: `task-${task.id}`,
      kind: 'task',
      title: task.title,
      context: title,
      detail: 'The plan leaves this task to you. Mark it as done when it is.',
      href: `/product/${encodeURIComponent(task.id)}`,
      actionLabel: 'Open task',
      tone: 'amb',
    })
  if (blocked || failed) {
    const reasons = [
      failed && (row.latestRun?.errorMessage?.trim() || 'The latest turn failed before finishing.'),
      blocked > 0 && (blocked === 1 ? 'A task is blocked.' : `${blocked} tasks are blocked.`),
    ]
    items.push({
      id: `blocked-${row.id}`,
      kind: 'blocked',
      title,
      detail: reasons.filter(Boolean).join(' · '),
      href: room,
      actionLabel: failed ? 'Retry in room' : 'Review blocker',
      tone: 'crit',
    })
  }
  return items
}
