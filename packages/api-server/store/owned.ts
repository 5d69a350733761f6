import { notFound } from '../refusal.ts'
import type { Store } from './store.ts'

const OWNED = {
  conversations: 'conversation',
  conversation_events: 'step',
  automations: 'automation',
  actions: 'decision',
  prompts: 'question',
  design_jobs: 'design',
  creative_renders: 'cut',
  artifacts: 'document',
  notifications: 'notification',
  media: 'file',
  runs: 'run',
  executions: 'execution',
  connections: 'connection',
  operations: 'operation',
  operation_preparations: 'review',
  social_posts: 'post',
} as const

export type OwnedTable = keyof typeof OWNED

/**
 * The one door by which a record is found by its id: it must lie in a workspace of the account. A record of
 * someone else is answered exactly like one that never was.
 */
export function owned<Row>(
  store: Store,
  accountId: string,
  table: OwnedTable,
  id: string,
  what: string = OWNED[table],
): Row {
  const row = store.get<Row>(
    `SELECT record.* FROM ${table} record JOIN workspaces w ON w.id = record.workspace_id
     WHERE record.id = ? AND w.owner_id = ?`,
    id,
    accountId,
  )
  if (!row) throw notFound(what)
  return row
}

export const ownerOf = (store: Store, workspaceId: string) =>
  store.get<{ owner_id: string }>('SELECT owner_id FROM workspaces WHERE id = ?', workspaceId)!.owner_id
