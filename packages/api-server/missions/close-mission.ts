import { z } from 'zod'
import { Refusal } from '../refusal.ts'
import type { Store, Touch } from '../store/store.ts'
import { inConversation } from '../trpc.ts'
import { stopTurns } from '../turns/stop-turns.ts'
import { touchConversation } from '../turns/touch-conversation.ts'
import { type ConversationRow, isClosed } from './conversation.ts'
import { addEvent } from './events.ts'
import type { Verdict } from './records.ts'

export const closeMission = inConversation
  .input(z.object({ outcome: z.string().max(20_000).optional() }))
  .mutation(({ ctx: { store, runners, account, conversation }, input }): void => {
    const stopped = store.write(touch => {
      requireOpen(conversation)
      store.run(
        `UPDATE conversations SET stage = 'Abandoned', outcome = ifnull(?, outcome) WHERE id = ?`,
        input.outcome ?? null,
        conversation.id,
      )
      return endWork(store, touch, conversation)
    })
    for (const executionId of stopped) runners.tell(account.id, { kind: 'cancel', executionId })
  })

const OUTCOME: Record<Verdict, string> = {
  met: 'Outcome met',
  not_met: 'Outcome not met',
  inconclusive: 'Outcome inconclusive',
}

export const resolveMission = inConversation
  .input(
    z.object({
      verdict: z.enum(['met', 'not_met', 'inconclusive']),
      summary: z.string().trim().min(1).max(1500),
    }),
  )
  .mutation(
    ({ ctx: { store, runners, account, conversation }, input }): { verdict: Verdict; overrode: boolean } => {
      const stopped = store.write(touch => {
        requireOpen(conversation)
        store.run(
          `UPDATE conversations SET stage = 'Resolved', outcome = ? WHERE id = ?`,
          input.summary,
          conversation.id,
        )
        addEvent(store, conversation, {
          type: 'verdict',
          title: OUTCOME[input.verdict],
          description: input.summary,
        })
        return endWork(store, touch, conversation)
      })
      for (const executionId of stopped) runners.tell(account.id, { kind: 'cancel', executionId })
      // Saved readings will be weighed against the founder's choice once the server keeps them.
      return { verdict: input.verdict, overrode: false }
    },
  )

function requireOpen(conversation: ConversationRow) {
  if (conversation.kind === 'build')
    throw new Refusal('BAD_REQUEST', 'A Build is marked complete, not closed.')
  if (isClosed(conversation)) throw new Refusal('CONFLICT', 'This is already closed.')
}

/** Nothing of a closed initiative goes on: its turns, its unfinished Builds and what it asked of the founder. */
function endWork(store: Store, touch: Touch, conversation: ConversationRow): string[] {
  const { id, workspace_id: workspaceId } = conversation
  const at = store.now().toISOString()
  const builds = store.all<{ id: string }>(
    'SELECT id FROM conversations WHERE initiative_id = ? AND completed_at IS NULL',
    id,
  )
  const stopped = [id, ...builds.map(build => build.id)].flatMap(one => stopTurns(store, touch, one, 'close'))
  store.run(
    'UPDATE conversations SET completed_at = ? WHERE initiative_id = ? AND completed_at IS NULL',
    at,
    id,
  )
  const withdrawn = store.run(
    `UPDATE actions SET status = 'Rejected', rejection_reason = 'The initiative was closed.', decided_at = ?
     WHERE mission_id = ? AND status = 'Pending'`,
    at,
    id,
  )
  const designs = store.all<{ id: string }>(
    `SELECT id FROM design_jobs WHERE mission_id = ? AND status IN ('queued', 'running')`,
    id,
  )
  store.run(
    `UPDATE design_jobs SET status = 'failed', summary = 'The initiative was closed.' WHERE mission_id = ?
     AND status IN ('queued', 'running', 'review')`,
    id,
  )
  if (withdrawn) touch({ workspaceId, entity: 'action', missionId: id })
  touchConversation(store, touch, conversation)
  return [...stopped, ...designs.map(design => design.id)]
}
