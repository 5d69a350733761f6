// What waits for the founder under Home without a decision.
import { counted, standsStill } from '@quorvane/operating-contracts'
import { buildsAwaitingReply } from '../../builds/initiative-builds.ts'
import { needsFounder } from '../../cases/needs-founder.ts'
import { supportReviews } from '../../cases/support-reviews.ts'
import { nameOf } from '../../conversations/conversation.ts'
import { limitOfCase } from '../../inbox/thread-case.ts'
import type { MissionSummary } from '../../initiatives/records.ts'
import type { Store } from '../../store/store.ts'

/** None of it is decided, so it stands in no queue. */
export function leftToFounder(row: MissionSummary): string[] {
  if (row.stage === 'Resolved' || row.stage === 'Abandoned') return []
  const asks = row.latestRun?.status === 'AwaitingInput' && !row.pendingPrompts
  const reviews = row.tasks?.waiting
  const named = [
    asks && 'answer its agent, which can’t go on before',
    ...row.buildsAwaitingReply.map(({ title }) => `answer its Build “${title}”`),
    reviews && `review what was built for ${reviews === 1 ? 'a task' : `${reviews} tasks`}`,
    ...row.ownTasks.map(({ title }) => `do their own task “${title}”`),
  ].filter(Boolean)
  if (!named.length && !row.pendingDecisions && standsStill(row))
    named.push('say how to go on: its plan isn’t done, and nothing is under way')
  return named.map(what => `[${nameOf(row)}](/initiatives/${row.id}): ${what}`)
}

/** Those that the founder began alone: the line of an initiative names its own. */
export const buildsToAnswer = (store: Store, workspaceId: string) =>
  buildsAwaitingReply(store, workspaceId)
    .filter(build => !build.initiative_id)
    .map(build => `The Build “${nameOf(build)}”: answer its agent, which can’t go on before`)

/** What the support agent found, and how many more wait, as while it is off or at work on them. */
export function customersWaiting(store: Store, workspaceId: string, clock: (at: string) => string): string[] {
  const reviews = supportReviews(store, workspaceId)
  const { count } = store.get<{ count: number }>(
    `SELECT count(*) AS count FROM cases c WHERE workspace_id = ? AND ${needsFounder('c')}`,
    workspaceId,
  )!
  const others = count - reviews.length
  return [
    ...reviews.map(({ runId, caseId, title, summary, at }) => {
      // Its agent may have said days ago that the answer need only be sent.
      const late = limitOfCase(store, caseId)
      return `[${title}](/automations/runs/${runId}), a customer’s case, ${clock(at)}: ${summary}${late ? ` (${late})` : ''}`
    }),
    ...(others
      ? [
          `[${counted(others, 'case')} of customers](/operations) that the support agent has no findings on yet; read_cases names them`,
        ]
      : []),
  ]
}
