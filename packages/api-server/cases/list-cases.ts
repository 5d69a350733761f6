import { z } from 'zod'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { type CaseMessageRow, type CaseRow, lastWordIn, messagesOfCase } from './case.ts'
import { investigationOf } from './investigation.ts'
import { keepsStatus } from './known-sources.ts'
import { needsFounder } from './needs-founder.ts'
import type { CasePage, ListedCase, SourceStatus } from './records.ts'

const cursor = z
  .string()
  .regex(/^\d{1,15}$/, 'This page is not known.')
  .meta({ record: [], examples: ['0'] })

const IN = {
  needs_me: needsFounder('c'),
  open: `c.state = 'open'`,
  resolved: `c.state = 'resolved'`,
}
/** By whoever wrote and by all that was said; takes the words three times. */
export const FOUND = `(? = '' OR instr(folded(concat_ws(' ', c.title, c.customer_name, c.customer_ref)), folded(?)) OR EXISTS
  (SELECT 1 FROM case_messages WHERE case_id = c.id AND instr(folded(concat_ws(' ', writer, content)), folded(?))))`

export const listCases = inWorkspace
  .input(
    z.object({
      filter: z.enum(['needs_me', 'open', 'resolved']),
      limit: z.int().min(1).max(100).default(50),
      topic: z.string().max(200).optional(),
      search: z.string().trim().max(200).default(''),
      order: z.enum(['newest', 'oldest']).default('newest'),
      cursor: cursor.optional(),
    }),
  )
  .query(({ ctx: { store, workspace }, input }): CasePage => {
    const { filter, limit, topic, search, order } = input
    const from = Number(input.cursor ?? 0)
    const where = `c.workspace_id = ? AND ${IN[filter]} AND (? IS NULL OR c.topic = ?) AND ${FOUND}`
    const values = [workspace.id, topic ?? null, topic ?? null, search, search, search]
    const rows = store.all<CaseRow>(
      `SELECT c.* FROM cases c WHERE ${where} ORDER BY ifnull((SELECT max(written_at) FROM case_messages WHERE case_id = c.id), c.reported_at)
         ${order === 'newest' ? 'DESC' : 'ASC'}, c.rowid
       LIMIT ? OFFSET ?`,
      ...values,
      limit + 1,
      from,
    )
    const { total } = store.get<{ total: number }>(
      `SELECT count(*) AS total FROM cases c WHERE ${where}`,
      ...values,
    )!
    return {
      items: rows.slice(0, limit).map(row => listed(store, row)),
      ...(rows.length > limit && { nextCursor: String(from + limit) }),
      total,
      topics: store
        .all<{ topic: string }>(
          `SELECT DISTINCT topic FROM cases WHERE workspace_id = ? AND topic <> '' ORDER BY topic`,
          workspace.id,
        )
        .map(row => row.topic),
    }
  })

function statusOf({ source, source_status: said, state }: CaseRow): SourceStatus | null {
  const isOurs = !keepsStatus(source)
  if (isOurs && state === 'resolved') return { value: 'closed', category: 'closed' }
  if (said) return JSON.parse(said) as SourceStatus
  return isOurs ? { value: 'open', category: 'open' } : null
}

export const identityOf = (store: Store, row: CaseRow) => ({
  id: row.id,
  title: row.title,
  customerRef: row.customer_ref,
  severity: row.severity,
  reportedAt: row.reported_at,
  sourceStatus: statusOf(row),
  investigation: investigationOf(store, row.id),
})

/** In a list each customer needs a name. */
const writerOf = ({ author, writer }: CaseMessageRow, { customer_name, customer_ref }: CaseRow) =>
  writer ?? ((author === 'customer' && (customer_name || customer_ref)) || null)

function listed(store: Store, row: CaseRow): ListedCase {
  const messages = messagesOfCase(store, row.id)
  const latest = messages.at(-1)
  const last = lastWordIn(messages, row)
  // A closed case may end with the customer's thanks.
  const isWaiting = row.state === 'open' && last?.author === 'customer'
  return {
    ...identityOf(store, row),
    sources: [{ topic: row.topic, messages: messages.map(({ content }) => ({ content })) }],
    latestMessage: latest
      ? {
          author: latest.author,
          writer: writerOf(latest, row),
          content: latest.content,
          at: latest.written_at,
        }
      : null,
    work: { lastUnansweredCustomerAt: isWaiting ? last.written_at : null },
  }
}
