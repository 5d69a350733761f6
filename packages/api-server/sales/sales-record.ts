import { randomUUID } from 'node:crypto'
import {
  emptySalesLead,
  type SalesAudience,
  type SalesLead,
  type SalesPipelineDocument,
} from '@quorvane/operating-contracts'
import { todayOf } from '../account/clock.ts'
import type { MissionLink } from '../conversations/records.ts'
import { happened } from '../happenings/happening.ts'
import { settle } from '../notifications/notify.ts'
import { notFound } from '../refusal.ts'
import type { Store, Touch } from '../store/store.ts'
import { latest, shortened } from '../text.ts'
import type { SalesPipeline } from './records.ts'

export type SalesKind = 'pipeline' | 'audience' | 'lead'

export interface SalesRow {
  id: string
  workspace_id: string
  kind: SalesKind
  document: string
  created_at: string
  updated_at: string
}

const FIRST_PIPELINE: SalesPipelineDocument = {
  revision: 1,
  stages: [
    { id: 'found', name: 'Found' },
    { id: 'qualified', name: 'Qualified' },
    { id: 'contacted', name: 'Contacted' },
    { id: 'replied', name: 'Replied' },
    { id: 'won', name: 'Won' },
  ],
  lostReasons: [
    { id: 'not_a_fit', name: 'Not a fit' },
    { id: 'no_response', name: 'No response' },
  ],
  cadenceDays: [3, 7, 14],
  fields: [],
  goal: null,
}

/** Every workspace has one from its first day. */
export const addPipeline = (store: Store, workspaceId: string) => {
  const at = store.now().toISOString()
  store.insert('sales_records', {
    id: randomUUID(),
    workspace_id: workspaceId,
    kind: 'pipeline',
    document: JSON.stringify(FIRST_PIPELINE),
    created_at: at,
    updated_at: at,
  })
}

export const pipelineOf = (store: Store, workspaceId: string): SalesPipeline => {
  const { id, document } = store.get<SalesRow>(
    `SELECT * FROM sales_records WHERE workspace_id = ? AND kind = 'pipeline'`,
    workspaceId,
  )!
  return { id, document: JSON.parse(document) as SalesPipelineDocument }
}

/** The last stage: whoever stands there has bought. */
export const wonStageOf = (store: Store, workspaceId: string) =>
  pipelineOf(store, workspaceId).document.stages.at(-1)!.id

export function findSalesRow(store: Store, workspaceId: string, id: string): SalesRow {
  const row = store.get<SalesRow>(
    'SELECT * FROM sales_records WHERE id = ? AND workspace_id = ?',
    id,
    workspaceId,
  )
  if (!row) throw notFound('sales record')
  return row
}

export const documentOf = <Document = SalesLead | SalesAudience | SalesPipelineDocument>(
  row: Pick<SalesRow, 'document'>,
) => JSON.parse(row.document) as Document

export function findLead(store: Store, workspaceId: string, id: string) {
  const row = findSalesRow(store, workspaceId, id)
  if (row.kind !== 'lead') throw notFound('lead')
  return { row, lead: documentOf<SalesLead>(row) }
}

/** What founders name themselves: a lead holds only its id, which says nothing to an agent. */
export function namesIn(
  { stages, lostReasons, fields, goal }: SalesPipelineDocument,
  lead: Pick<SalesLead, 'stageId' | 'lostReasonId' | 'fields' | 'outcome'>,
) {
  const nameOf = (all: { id: string; name: string }[], sought: string | null) =>
    all.find(({ id }) => id === sought)?.name
  return {
    stage: nameOf(stages, lead.stageId),
    lostReason: nameOf(lostReasons, lead.lostReasonId),
    fields: {
      ...Object.fromEntries(fields.map(({ id, name }) => [name, lead.fields[id]])),
      // It stands among them under the name of the goal.
      ...(goal && lead.outcome !== null && { [goal.label]: lead.outcome }),
    },
  }
}

/** A lead or an audience as agents read it: of a long history the latest. */
export function readableDocument(row: Pick<SalesRow, 'document'>) {
  const document = documentOf(row)
  if (!('activities' in document)) return document
  const { activities, evidence, ...rest } = document as SalesLead | SalesAudience
  return {
    ...rest,
    evidence: latest(evidence, one => one),
    activities: latest(activities, ({ proposed: _, ...one }) => ({
      ...one,
      text: shortened(one.text, 10_000),
    })),
  }
}

/** Both the links of an initiative and their indexes read it like this. */
export const SALES_MISSION = `json_extract(document, '$.missionId')`

export const missionOf = (row: Pick<SalesRow, 'document'>) =>
  documentOf<Partial<SalesLead>>(row).missionId ?? null

/** A lead or an audience as the initiative shows it that it was linked to. */
export const salesLink = (row: SalesRow): MissionLink => ({
  ref: row.id,
  kind: 'sales_record',
  title: documentOf<SalesLead | SalesAudience>(row).title,
  metadata: { kind: row.kind },
})

/** Nobody goes after a lost lead or a paused audience, nor after what was archived. */
export const isPursued = ({ status, archived }: Pick<SalesLead | SalesAudience, 'status' | 'archived'>) =>
  status === 'active' && !archived

export type History = Pick<SalesLead, 'activities'>

/** By either side, on whatever way: all that was said with a lead stands in its history, as it became known. */
export const lastSaid = ({ activities }: History) =>
  activities.findLast(({ kind }) => kind === 'sent' || kind === 'reply')

/** For an answer of the founder. */
export const isWaiting = (lead: History) => lastSaid(lead)?.kind === 'reply'

/** Saves a document as its next revision. */
export function writeSalesRecord<Document extends { revision: number }>(
  store: Store,
  touch: Touch,
  { id, workspace_id, kind }: Pick<SalesRow, 'id' | 'workspace_id' | 'kind'>,
  document: Document,
): { id: string; document: Document } {
  const at = store.now().toISOString()
  const saved = { ...document, revision: document.revision + 1 }
  const row = { document: JSON.stringify(saved) }
  const known = store.get<SalesRow>('SELECT * FROM sales_records WHERE id = ?', id)
  store.run(
    `INSERT INTO sales_records (id, workspace_id, kind, document, created_at, updated_at) VALUES (?, ?, ?, ?, ?, ?)
     ON CONFLICT (id) DO UPDATE SET document = excluded.document, updated_at = excluded.updated_at`,
    id,
    workspace_id,
    kind,
    row.document,
    at,
    at,
  )
  touch({ workspaceId: workspace_id, entity: 'sales', id })
  // The initiative shows it too, and so did the one that it was taken from.
  for (const missionId of new Set([missionOf(row), known && missionOf(known)]))
    if (missionId) touch({ workspaceId: workspace_id, entity: 'mission', id: missionId })
  if (known) tellIfGivenUp(store, touch, known, row)
  // Whoever was answered, or put off, is due on another day. Who wrote once they were lost is due on none all the while.
  const { dueDate, archived, activities = [] } = documentOf<Partial<SalesLead>>(row)
  const isAsBefore = known && documentOf<Partial<SalesLead>>(known).dueDate === dueDate
  const isNoNews = dueDate
    ? dueDate > todayOf(store, workspace_id)
    : archived || !isWaiting({ activities }) || !isAsBefore
  if (isNoNews) settle(store, touch, workspace_id, id)
  return { id, document: saved }
}

/** Or taken up again. */
function tellIfGivenUp(store: Store, touch: Touch, before: SalesRow, after: Pick<SalesRow, 'document'>) {
  if (before.kind === 'pipeline') return
  const isOn = isPursued(documentOf(after))
  if (isOn === isPursued(documentOf(before))) return
  if (before.kind === 'lead') happened(store, touch, 'lead', isOn ? 'reopened' : 'lost', before)
  else happened(store, touch, 'audience', isOn ? 'resumed' : 'paused', before)
}

/** Of somebody whom the founder didn't enter. Amounts in several currencies don't add up: it takes the one in use. */
export function newLead(store: Store, workspaceId: string): SalesLead {
  const priced = store.get<{ currency: string }>(
    `SELECT document ->> '$.currency' AS currency FROM sales_records
     WHERE workspace_id = ? AND kind = 'lead' AND document ->> '$.valueCents' IS NOT NULL ORDER BY updated_at DESC`,
    workspaceId,
  )
  return { ...emptySalesLead(store.now().toISOString(), todayOf(store, workspaceId)), ...priced }
}
