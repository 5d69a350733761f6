import { isClosed, nameOf } from '../../conversations/conversation.ts'
import { missionBoard } from '../../initiatives/board.ts'
import type { MissionSummary } from '../../initiatives/records.ts'
import { shortened } from '../../text.ts'
import type { GivenSource } from './given.ts'

const LISTED = 40

/** Where the company's work stands, for agents that report on it or look after it. */
export const companySituation: GivenSource = (store, { kind, workspace_id }) => {
  if (kind !== 'automation') return null
  const board = missionBoard(store, workspace_id).slice(0, LISTED)
  const builds = store.all<{ title: string | null; objective: string; status: string }>(
    `SELECT b.title, b.objective, r.status FROM conversations b JOIN runs r ON r.rowid =
       (SELECT max(rowid) FROM runs WHERE conversation_id = b.id)
     WHERE b.workspace_id = ? AND b.kind = 'build' AND b.completed_at IS NULL ORDER BY b.changed DESC LIMIT ${LISTED}`,
    workspace_id,
  )
  const lines = [
    `Now: ${store.now().toISOString()}`,
    ...board.map(row => `- ${nameOf(row)} (changed ${row.updatedAt}): ${stateOf(row)}`),
    ...builds.map(build => `- Build “${nameOf(build)}”: latest turn ${build.status}`),
  ]
  return {
    text: `# Where the company’s work stands\nInitiatives and talks, the last changed first, then open Builds.\n${lines.join('\n')}`,
    sources: [
      { kind: 'workspace_state', ref: 'board', includedWhy: 'Initiatives and Builds', state: 'current' },
    ],
  }
}

const stateOf = (row: MissionSummary) =>
  [
    row.stage,
    !isClosed(row) &&
      row.pendingDecisions > 0 &&
      `${row.pendingDecisions} waiting for the founder’s decision`,
    row.pendingPrompts > 0 && `${row.pendingPrompts} questions to the founder`,
    row.designJobs.some(job => job.status === 'review') && 'a design to review',
    row.tasks && `${row.tasks.done} of ${row.tasks.total} tasks done, ${row.tasks.blocked} blocked`,
    row.latestRun?.status === 'Failed' && `latest turn failed: ${row.latestRun.errorMessage}`,
    row.lastReply && `last said: ${shortened(row.lastReply, 200)}`,
  ]
    .filter(Boolean)
    .join('; ')
