import { z } from 'zod'
import { type ConversationRow, conversationById, isClosed } from '../conversations/conversation.ts'
import { addEvent } from '../conversations/events.ts'
import { happened } from '../happenings/happening.ts'
import { criteriaNow } from '../outcomes/measured-verdict.ts'
import { recordOutcome } from '../outcomes/outcomes.ts'
import { Refusal } from '../refusal.ts'
import { once, requestId } from '../store/once.ts'
import type { Touch } from '../store/store.ts'
import { inConversation } from '../trpc.ts'
import { touchConversation } from '../turns/touch-conversation.ts'
import type { Verdict } from './records.ts'

export const closeMission = inConversation
  .input(z.object({ outcome: z.string().max(20_000).optional(), requestId }))
  .mutation(({ ctx: { store, conversation }, input }): void => {
    const request = { ...input, sessionId: conversation.id }
    store.write(touch =>
      once(store, conversation.workspace_id, 'closeMission', request, () => {
        requireOpen(conversationById(store, conversation.id))
        store.run(
          `UPDATE conversations SET stage = 'Abandoned', outcome = ifnull(?, outcome) WHERE id = ?`,
          input.outcome ?? null,
          conversation.id,
        )
        happened(store, touch, 'initiative', 'abandoned', conversation)
        touchConversation(store, touch, conversation)
      }),
    )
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
  .mutation(async ({ ctx, input }): Promise<{ verdict: Verdict; overrode: boolean }> => {
    const { store, conversation } = ctx
    const request = { ...input, sessionId: conversation.id }
    const now = await criteriaNow(ctx, conversation.id, input.verdict)
    const resolve = (touch: Touch) => {
      requireOpen(conversationById(store, conversation.id))
      const outcome = recordOutcome(store, conversation, input, now)
      store.run(`UPDATE conversations SET stage = 'Resolved' WHERE id = ?`, conversation.id)
      addEvent(store, conversation, {
        type: 'verdict',
        title: OUTCOME[outcome.verdict],
        description: input.summary,
      })
      happened(store, touch, 'initiative', 'resolved', conversation)
      touchConversation(store, touch, conversation)
      return outcome
    }
    return store.write(touch =>
      once(store, conversation.workspace_id, 'resolveMission', request, () => resolve(touch)),
    )
  })

/** Read again inside the write: two windows may close it at once. */
function requireOpen(conversation: ConversationRow) {
  if (conversation.kind === 'build')
    throw new Refusal('BAD_REQUEST', 'A Build is marked complete, not closed.')
  if (isClosed(conversation)) throw new Refusal('CONFLICT', 'This is already closed.')
}
