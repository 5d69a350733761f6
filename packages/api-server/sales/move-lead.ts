import { randomUUID } from 'node:crypto'
import {
  addDays,
  dayIn,
  type SalesLead,
  type SalesMove,
  type SalesPipelineDocument,
  salesMove,
} from '@quorvane/operating-contracts'
import { z } from 'zod'
import { timezoneOf, todayOf } from '../account/clock.ts'
import { notFound, Refusal } from '../refusal.ts'
import { requireCurrent, seenRevision } from '../store/current.ts'
import { idOf } from '../store/record-id.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { chosenDay, dueOn } from './due-day.ts'
import { findLead, lastSaid, pipelineOf, writeSalesRecord } from './sales-record.ts'
import { readReplies } from './sync-replies.ts'

export const moveSalesLead = inWorkspace
  .input(z.object({ recordId: idOf('sales_records'), expectedRevision: seenRevision, event: salesMove }))
  .mutation(({ ctx, input }): { id: string; document: SalesLead } => {
    const { store, workspace } = ctx
    const saved = store.write(touch => {
      const { row, lead } = findLead(store, workspace.id, input.recordId)
      requireCurrent(lead.revision, input.expectedRevision)
      const moved = move(lead, input.event, {
        pipeline: pipelineOf(store, workspace.id).document,
        today: todayOf(store, workspace.id),
        dayAhead: dayAhead(store, workspace.id, lead),
        at: store.now().toISOString(),
      })
      return writeSalesRecord(store, touch, row, moved)
    })
    // Nobody read what a lost lead wrote. Found after the founder's answer, it would count as not answered.
    if (input.event.type === 'reopen')
      void readReplies(ctx, workspace.id, { recordId: saved.id }).catch(() => {})
    return saved
  })

interface Now {
  pipeline: SalesPipelineDocument
  today: string
  dayAhead: string | null
  at: string
}

/** What the lead waits for: the day that the founder chose, or the follow-up to what they wrote today, such as an offer. */
function dayAhead(store: Store, workspaceId: string, lead: SalesLead) {
  const { dueDate } = lead
  const today = todayOf(store, workspaceId)
  const last = lastSaid(lead)
  const wroteToday =
    last?.kind === 'sent' && dayIn(new Date(last.at), timezoneOf(store, workspaceId)) === today
  return dueDate && dueDate > today && (wroteToday || dueDate === chosenDay(lead)) ? dueDate : null
}

function move(lead: SalesLead, event: SalesMove, { pipeline, today, dayAhead, at }: Now): SalesLead {
  const noted = (text: string): SalesLead['activities'] => [
    ...lead.activities,
    { id: randomUUID(), kind: 'stage', text, at },
  ]
  const into = (stageId: string): SalesLead => {
    const stage = pipeline.stages.find(one => one.id === stageId)
    if (!stage) throw notFound('stage')
    const isWon = stage === pipeline.stages.at(-1)
    // After a first message the follow-up waits; everything else can be gone on with today, unless a day was set for it. A
    // reply doesn't wait for that day.
    const next = stageId === 'contacted' ? addDays(today, pipeline.cadenceDays[0]!) : today
    const due = dueOn(lead, isWon ? null : (stageId !== 'replied' && dayAhead) || next)
    return { ...lead, ...due, stageId, stageSince: at, activities: noted(`Moved to ${stage.name}`) }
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
