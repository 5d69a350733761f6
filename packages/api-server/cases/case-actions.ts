// The founder answers a customer, or sets a status: saved as a draft, proposed exactly so, and then approved.
import { caseAction, caseCommandSchema } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { propose } from '../decisions/propose.ts'
import { offerInThread } from '../inbox/thread-field.ts'
import { notFound, Refusal } from '../refusal.ts'
import { requireCurrent, seenRevision } from '../store/current.ts'
import { once, requestId } from '../store/once.ts'
import { idOf } from '../store/record-id.ts'
import { inWorkspace } from '../trpc.ts'
import { findCase, nameOfCase } from './case.ts'
import { requireActionable } from './case-actor.ts'
import { addCaseEvent, eventsOfCase } from './case-events.ts'
import { changeCase } from './change-case.ts'

const inCase = inWorkspace.input(z.object({ caseId: idOf('cases'), expectedWorkflowRevision: seenRevision }))

export const updateCaseDraft = inCase
  .input(z.object({ draft: caseCommandSchema }))
  .mutation(({ ctx: { store, workspace }, input }): { workflowRevision: number; draftEventId: string } =>
    store.write(touch => {
      const row = findCase(store, workspace.id, input.caseId)
      requireCurrent(row.revision, input.expectedWorkflowRevision)
      const { draft } = input
      const draftEventId = addCaseEvent(store, touch, row, {
        kind: 'draft',
        author: 'founder',
        body: draft.kind === 'send_reply' ? draft.content : draft.status,
        metadata: { ...draft },
      })
      if (draft.kind === 'send_reply') offerInThread(store, touch, row, draft.content, 'founder')
      return { workflowRevision: changeCase(store, touch, row), draftEventId }
    }),
  )

export const proposeCaseAction = inCase
  .input(
    z.object({ draftEventId: idOf('case_events'), kind: z.enum(['send_reply', 'set_status']), requestId }),
  )
  .mutation(({ ctx, input }): { id: string; actionHash: string } =>
    ctx.store.write(touch =>
      once(ctx.store, ctx.workspace.id, 'proposeCaseAction', input, () => {
        const { store, workspace } = ctx
        const row = findCase(store, workspace.id, input.caseId)
        requireCurrent(row.revision, input.expectedWorkflowRevision)
        const draft = eventsOfCase(store, row.id).find(
          event => event.id === input.draftEventId && event.kind === 'draft',
        )
        if (!draft) throw notFound('draft')
        const command = caseCommandSchema.parse(JSON.parse(draft.metadata))
        if (command.kind !== input.kind)
          throw new Refusal('BAD_REQUEST', 'This draft asks for something else.')
        requireActionable(store, row)
        const place = { workspaceId: workspace.id, missionId: null, caseId: row.id, atOnce: true }
        return propose(ctx, touch, place, caseAction, {
          toolInput: {
            caseId: row.id,
            caseTitle: nameOfCase(store, row.id),
            customer: row.customer_ref,
            command,
            draftEventId: draft.id,
            sourceRevision: row.source_revision ?? '',
          },
        })
      }),
    ),
  )
