import { randomUUID } from 'node:crypto'
import {
  addDays,
  type SalesLead,
  type SalesMove,
  type SalesPipelineDocument,
  salesMove,
} from '@quorvane/operating-contracts'
import { z } from 'zod'
import { todayOf } from '../account/clock.ts'
import { notFound, Refusal } from '../refusal.ts'
import { requireCurrent, seenRevision } from '../store/current.ts'
import { idOf } from '../store/record-id.ts'
import { inWorkspace } from '../trpc.ts'
import { BEFORE_REPLY, findLead, ownDay, pipelineOf, writeSalesRecord } from './sales-record.ts'

export const moveSalesLead = inWorkspace
  .input(z.object({ recordId: idOf('sales_records'), expectedRevision: seenRevision, event: salesMove }))
  .mutation(({ ctx: { store, workspace }, input }): { id: string; document: SalesLead } =>
    store.write(touch => {
      const { row, lead } = findLead(store, workspace.id, input.recordId)
      requireCurrent(lead.revision, input.expectedRevision)
      const moved = move(lead, input.event, {
        pipeline: pipelineOf(store, workspace.id).document,
        today: todayOf(store, workspace.id),
        ownDay: ownDay(store, workspace.id, lead),
        at: store.now().toISOString(),
      })
      return writeSalesRecord(store, touch, row, moved)
    }),
  )

interface Now {
  pipeline: SalesPipelineDocument
  today: string
  /** The day to come that the founder chose for the lead. */
  ownDay: string | null
  at: string
}

export function move(lead: SalesLead, event: SalesMove, { pipeline, today, ownDay, at }: Now): SalesLead {
  const noted = (text: string): SalesLead['activities'] => [
    ...lead.activities,
    { id: randomUUID(), kind: 'stage', text, at },
  ]
  const into = (stageId: string): SalesLead => {
    const stage = pipeline.stages.find(one => one.id === stageId)
    if (!stage) throw notFound('stage')
    const isWon = stage === pipeline.stages.at(-1)
    // After a first message the follow-up waits; everything else can be gone on with today. An agreed call keeps its day.
    const next = stageId === 'contacted' ? addDays(today, pipeline.cadenceDays[0]!) : today
    const dueDate = isWon ? null : (BEFORE_REPLY.includes(stageId) && ownDay) || next
    return { ...lead, stageId, stageSince: at, dueDate, activities: noted(`Moved to ${stage.name}`) }
  }
  const lost = (reasonId: string): SalesLead => {
    const reason = pipeline.lostReasons.find(one => one.id === reasonId)
    if (!reason) throw notFound('reason')
    return {
      ...lead,
      status: 'lost',
      lostReasonId: reasonId,
      dueDate: null,
      activities: noted(`Lost: ${reason.name}`),
    }
  }
  if ((event.type === 'reopen') !== (lead.status === 'lost'))
    throw new Refusal('CONFLICT', event.type === 'reopen' ? 'This lead is open.' : 'Reopen this lead first.')
  if ((event.type === 'qualify' || event.type === 'disqualify') && lead.stageId !== 'found')
    throw new Refusal('CONFLICT', 'Only a newly found lead is judged by its fit.')
  switch (event.type) {
    case 'move':
      return into(event.stageId)
    case 'qualify':
      return into('qualified')
    case 'lost':
      return lost(event.lostReasonId)
    case 'disqualify':
      return lost('not_a_fit')
    case 'no_response':
      return lost('no_response')
    case 'reopen':
      return { ...lead, status: 'active', lostReasonId: null, dueDate: today, activities: noted('Reopened') }
  }
}
