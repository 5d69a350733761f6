// What agents put on record in Sales. Where a lead stands, and whatever reaches it, stays with the founder.
import { randomUUID } from 'node:crypto'
import type { SalesAudience, SalesLead } from '@quorvane/operating-contracts'
import { z } from 'zod'
import type { ToolUse } from '../host-tools/agent-tool.ts'
import { checked, notFound } from '../refusal.ts'
import type { Touch } from '../store/store.ts'
import { documentOf, findSalesRow, type SalesKind, writeSalesRecord } from './sales-record.ts'

export const text = z.string().trim().max(50_000)
export const evidence = z
  .array(
    z.object({
      url: z.url().describe('The page that shows it.'),
      label: text.describe('What the page is, in a few words.'),
      excerpt: text.max(4000).describe('The words that show it.'),
    }),
  )
  .max(20)
  .describe('Added to what is on record.')

type Use = ToolUse & { touch: Touch }

export function putOnRecord<Document extends SalesLead | SalesAudience>(
  { services: { store }, conversation, touch }: Use,
  kind: SalesKind,
  schema: z.ZodType,
  recordId: string | undefined,
  change: (document: Document | null) => Document,
) {
  const known = recordId ? findSalesRow(store, conversation.workspace_id, recordId) : null
  if (known && known.kind !== kind) throw notFound(kind)
  const place = known ?? { id: randomUUID(), workspace_id: conversation.workspace_id, kind }
  const document = checked(schema, change(known && documentOf<Document>(known))) as Document
  return writeSalesRecord(store, touch, place, document)
}

export const seen = (added: z.infer<typeof evidence> | undefined, observedAt: string) =>
  (added ?? []).map(one => ({ ...one, observedAt }))

export const given = (fields: object) =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined))
