import { nameOfCase } from '../cases/case.ts'
import { designLink, LISTED_DESIGN, type ListedDesign } from '../designs/design-job.ts'
import type { JsonObject } from '../records.ts'
import { missionOf, SALES_MISSION, type SalesRow, salesLink } from '../sales/sales-record.ts'
import type { Store } from '../store/store.ts'
import type { LinkKind, MissionLink } from './records.ts'

interface LinkRow {
  conversation_id: string
  kind: LinkKind
  ref: string
  title: string | null
  metadata: string
  created_at: string
}

/** A document goes by the name that it has now. */
const LISTED = `conversation_id, kind, ref, metadata, created_at,
  ifnull((SELECT a.title FROM artifacts a WHERE a.id = links.ref), title) AS title`

interface Placed {
  conversationId: string
  at: string
  link: MissionLink
}

/** What a conversation points to, newest first; with the designs, leads and audiences that name it themselves. */
export const linksOf = (store: Store, conversationId: string): MissionLink[] =>
  read(store, 'conversation', conversationId).map(placed => placed.link)

export function linksByConversation(store: Store, workspaceId: string): Map<string, MissionLink[]> {
  const byConversation = new Map<string, MissionLink[]>()
  for (const { conversationId, link } of read(store, 'workspace', workspaceId)) {
    const links = byConversation.get(conversationId)
    if (links) links.push(link)
    else byConversation.set(conversationId, [link])
  }
  return byConversation
}

function read(store: Store, whose: 'conversation' | 'workspace', id: string): Placed[] {
  const having = (conversation: string, order = 'rowid') =>
    `WHERE ${whose === 'workspace' ? 'workspace_id' : conversation} = ? AND ${conversation} IS NOT NULL
     ORDER BY ${order} DESC`
  const links = store
    .all<LinkRow>(`SELECT ${LISTED} FROM links ${having('conversation_id')}`, id)
    .map(row => ({
      conversationId: row.conversation_id,
      at: row.created_at,
      link: {
        ref: row.ref,
        kind: row.kind,
        // Cases without a subject were once linked without a name.
        title: row.kind === 'support_case' && !row.title?.trim() ? nameOfCase(store, row.ref) : row.title,
        metadata: JSON.parse(row.metadata) as JsonObject,
      },
    }))
  const designs = store
    .all<ListedDesign>(`SELECT ${LISTED_DESIGN} FROM design_jobs d ${having('mission_id', 'asked')}`, id)
    .map(job => ({ conversationId: job.mission_id, at: job.created_at, link: designLink(job) }))
  const sales = store
    .all<SalesRow>(`SELECT * FROM sales_records ${having(SALES_MISSION)}`, id)
    .map(row => ({ conversationId: missionOf(row)!, at: row.created_at, link: salesLink(row) }))
  return merged(sales, merged(designs, links))
}

/** Each list keeps its own order, whatever the clock said. */
function merged(some: Placed[], others: Placed[]): Placed[] {
  const all: Placed[] = []
  let next = 0
  for (const one of some) {
    while (next < others.length && others[next]!.at > one.at) all.push(others[next++]!)
    all.push(one)
  }
  return all.concat(others.slice(next))
}

export function addLink(
  store: Store,
  conversation: { id: string; workspace_id: string },
  link: { kind: LinkKind; ref: string; title?: string | null; metadata?: JsonObject },
) {
  store.run(
    `INSERT INTO links (workspace_id, conversation_id, kind, ref, title, metadata, created_at)
     VALUES (?, ?, ?, ?, ?, ?, ?)
     ON CONFLICT (conversation_id, kind, ref) DO UPDATE SET title = excluded.title, metadata = excluded.metadata`,
    conversation.workspace_id,
    conversation.id,
    link.kind,
    link.ref,
    link.title ?? null,
    JSON.stringify(link.metadata ?? {}),
    store.now().toISOString(),
  )
}
