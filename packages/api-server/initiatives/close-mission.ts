import { z } from 'zod'
import { IS_OPEN, LATEST_STATUS } from '../builds/build-status.ts'
import { BUILD, BUILDS, type BuildRow, endBuild } from '../builds/own-record.ts'
import { finishTask } from '../builds/settle-task.ts'
import { type ConversationRow, conversationById, isClosed } from '../conversations/conversation.ts'
import { addEvent } from '../conversations/events.ts'
import { endObservationsOf } from '../observations/observation-status.ts'
import { recordOutcome } from '../outcomes/outcomes.ts'
import { Refusal } from '../refusal.ts'
import { once, requestId } from '../store/once.ts'
import type { Store, Touch } from '../store/store.ts'
import { inConversation } from '../trpc.ts'
import { endWork } from './end-work.ts'
import type { Verdict } from './records.ts'

export const closeMission = inConversation
  .input(z.object({ outcome: z.string().max(20_000).optional(), requestId }))
  .mutation(({ ctx: { store, runners, account, conversation }, input }): void => {
    const request = { ...input, sessionId: conversation.id }
    const stopped = store.write(touch =>
      once(store, conversation.workspace_id, 'closeMission', request, () => {
        requireOpen(conversationById(store, conversation.id))
        store.run(
          `UPDATE conversations SET stage = 'Abandoned', outcome = ifnull(?, outcome) WHERE id = ?`,
          input.outcome ?? null,
          conversation.id,
        )
        return [
          ...endObservationsOf(store, touch, conversation.id, 'The initiative was abandoned.'),
          ...endWork(store, touch, conversation),
        ]
      }),
    )
    runners.cancel(account.id, stopped)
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
      requestId,
    }),
  )
  .mutation(
    ({ ctx: { store, runners, account, conversation }, input }): { verdict: Verdict; overrode: boolean } => {
      const request = { ...input, sessionId: conversation.id }
      const resolve = (touch: Touch) => {
        requireOpen(conversationById(store, conversation.id))
        const outcome = recordOutcome(store, conversation, input)
        store.run(`UPDATE conversations SET stage = 'Resolved' WHERE id = ?`, conversation.id)
        addEvent(store, conversation, {
          type: 'verdict',
          title: OUTCOME[outcome.verdict],
          description: input.summary,
        })
        const delivered = acceptDelivered(store, conversation.id)
        const stopped = endWork(store, touch, conversation)
        for (const build of delivered) finishTask(store, touch, build)
        return { ...outcome, stopped }
      }
      const { stopped, ...outcome } = store.write(touch =>
        once(store, conversation.workspace_id, 'resolveMission', request, () => resolve(touch)),
      )
      runners.cancel(account.id, stopped)
      return outcome
    },
  )

/** A verdict on the initiative settles the Builds that only waited for the founder's review. */
function acceptDelivered(store: Store, missionId: string): BuildRow[] {
  const delivered = store.all<BuildRow>(
    `SELECT ${BUILD} FROM ${BUILDS} WHERE b.initiative_id = ? AND ${IS_OPEN}
         AND 'Completed' = ${LATEST_STATUS}`,
    missionId,
  )
  for (const { id } of delivered) endBuild(store, id, 'completed')
  return delivered
}

/** Read again inside the write: two windows may close it at once. */
function requireOpen(conversation: ConversationRow) {
  if (conversation.kind === 'build')
    throw new Refusal('BAD_REQUEST', 'A Build is marked complete, not closed.')
  if (isClosed(conversation)) throw new Refusal('CONFLICT', 'This is already closed.')
}
