// What waits for the founder under Home without a decision.
import { counted, waitsForFounder } from '@quorvane/operating-contracts'
import { listBuilds } from '../../builds/build-record.ts'
import { LATEST_LOOK } from '../../cases/investigation.ts'
import { needsFounder } from '../../cases/needs-founder.ts'
import { supportReviews } from '../../cases/support-reviews.ts'
import { nameOf } from '../../conversations/conversation.ts'
import { decisionQueue } from '../../decisions/list-decision-queue.ts'
import { threadFieldOf } from '../../inbox/thread-field.ts'
import type { MissionSummary } from '../../initiatives/records.ts'
import type { Store } from '../../store/store.ts'
import { waitsForDevice } from '../../turns/resume-turns.ts'

/** A turn that only its device is missing for goes on by itself: nobody has to see why it failed. */
export function leftToFounder(store: Store, workspaceId: string, board: MissionSummary[]): string[] {
  const builds = listBuilds(store, workspaceId, false)
  const resting = builds.filter(({ id, status }) => status === 'FAILED' && waitsForDevice(store, id))
  return waitsForFounder(
    board.map(row => ({
      ...row,
      title: nameOf(row),
      latestRun: row.latestRun?.status === 'Failed' && waitsForDevice(store, row.id) ? null : row.latestRun,
      runningBuilds: row.runningBuilds + resting.filter(({ initiative }) => initiative?.id === row.id).length,
    })),
    decisionQueue(store, workspaceId),
    builds.filter(build => !resting.includes(build)),
    store.now(),
  ).map(({ told }) => told)
}

/**
 * What the support agent found, and how many more wait. A run leaves out the case that it is at itself; to the brief, a
 * letter of the night is news although support has just begun with it.
 */
export function customersWaiting(
  store: Store,
  workspaceId: string,
  runId: string,
  clock: (at: string) => string,
): string[] {
  const reviews = supportReviews(store, workspaceId)
  const { count } = store.get<{ count: number }>(
    `SELECT count(*) AS count FROM cases s WHERE workspace_id = ? AND ${needsFounder('s')}
       AND NOT EXISTS (SELECT 1 FROM runs WHERE rowid = ${LATEST_LOOK} AND finished_at IS NULL AND conversation_id = ?)`,
    workspaceId,
    runId,
  )!
  const others = count - reviews.length
  return [
    ...reviews.map(({ caseId, title, summary, at }) => {
      // Its agent may have said days ago that the answer need only be sent.
      const late = threadFieldOf(store, caseId)?.limit
      return `[${title}](/operations/cases/${caseId}), a customer’s case, ${clock(at)}: ${summary}${late ? ` (${late})` : ''}`
    }),
    ...(others
      ? [
          `[${counted(others, 'case')} of customers](/operations) that wait, with no finding told here; read_cases names them`,
        ]
      : []),
  ]
}
