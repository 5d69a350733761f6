// The sales agent works on one record at a time: a lead, an audience, or all audiences through the pipeline's id.
import { z } from 'zod'
import { conversationById } from '../conversations/conversation.ts'
import { changeConversation } from '../conversations/conversation-options.ts'
import { createConversation } from '../conversations/open-conversation.ts'
import { effort, engine, model, text } from '../engine-input.ts'
import { chooseModel } from '../engine-models.ts'
import { notFound } from '../refusal.ts'
import { requireSameDevice } from '../runner/same-device.ts'
import { once, requestId } from '../store/once.ts'
import { idOf } from '../store/record-id.ts'
import { inWorkspace } from '../trpc.ts'
import { endTurn } from '../turns/end-turn.ts'
import { openRun, speak } from '../turns/speak.ts'
import type { SalesChat } from './records.ts'
import { documentOf, findSalesRow, pipelineOf } from './sales-record.ts'
import { findTalk, talkAbout } from './sales-talk.ts'

export const getSalesChat = inWorkspace.query(({ ctx }): SalesChat => {
  const recordId = pipelineOf(ctx.store, ctx.workspace.id).id
  return { recordId, talk: talkAbout(ctx, recordId) }
})

/** Starts a turn, or steers the one under way. */
export const sendSalesMessage = inWorkspace
  .input(
    z.object({
      recordId: idOf('sales_records'),
      message: text,
      engine: engine.optional(),
      model: model.optional(),
      effort: effort.nullish(),
      requestId,
    }),
  )
  .mutation(({ ctx: { store, runners, account, workspace }, input }): void =>
    store.write(touch =>
      once(store, workspace.id, 'sendSalesMessage', input, () => {
        const row = findSalesRow(store, workspace.id, input.recordId)
        const known = findTalk(store, row.id)
        const chosen = chooseModel(input.engine, input.model)
        let id = known?.id
        if (!known) {
          const document = documentOf(row)
          id = createConversation(store, {
            workspaceId: workspace.id,
            kind: 'sales',
            title: 'title' in document ? (document.title as string) : 'Audiences',
            objective: input.message,
            ...chosen,
            effort: input.effort ?? null,
            subjectId: row.id,
          })
        } else {
          requireSameDevice({ store, runners }, account.id, known)
          if (!openRun(store, known.id))
            changeConversation(store, known, {
              ...chosen,
              effort: input.effort ?? null,
              // Another agent doesn't know what this one remembers; it is told the history instead.
              ...(chosen.engine !== known.engine && { agent_session: null }),
            })
        }
        speak(store, touch, conversationById(store, id!).id, { userId: account.id, content: input.message })
      }),
    ),
  )

export const stopSalesRun = inWorkspace
  .input(z.object({ recordId: idOf('sales_records'), runId: idOf('runs') }))
  .mutation(({ ctx: { store, workspace }, input: { recordId, runId } }): void => {
    const talk = findTalk(store, findSalesRow(store, workspace.id, recordId).id)
    if (!talk || !store.get('SELECT 1 FROM runs WHERE id = ? AND conversation_id = ?', runId, talk.id))
      throw notFound('turn')
    store.write(touch => endTurn(store, touch, runId, { status: 'Stopped', by: 'founder' }))
  })
