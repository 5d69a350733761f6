import { notFound } from '../refusal.ts'
import type { Store } from '../store/store.ts'
import type { WorkspaceRecord } from './records.ts'

export interface WorkspaceRow {
  id: string
  owner_id: string
  slug: string
  name: string
  has_logo: 0 | 1
  setup_completed_at: string | null
  created_at: string
}

const COLUMNS =
  'id, owner_id, slug, name, logo IS NOT NULL AS has_logo, setup_completed_at, created_at FROM workspaces'

export function findWorkspace(store: Store, accountId: string, slug: string): WorkspaceRow {
  const row = store.get<WorkspaceRow>(`SELECT ${COLUMNS} WHERE owner_id = ? AND slug = ?`, accountId, slug)
  if (!row) throw notFound('workspace')
  return row
}

export function findWorkspaceById(store: Store, accountId: string, id: string): WorkspaceRow {
  const row = store.get<WorkspaceRow>(`SELECT ${COLUMNS} WHERE owner_id = ? AND id = ?`, accountId, id)
  if (!row) throw notFound('workspace')
  return row
}

export const workspacesOf = (store: Store, accountId: string) =>
  store.all<WorkspaceRow>(`SELECT ${COLUMNS} WHERE owner_id = ? ORDER BY rowid`, accountId)

export const workspaceRecord = (row: WorkspaceRow, origin: string): WorkspaceRecord => ({
  id: row.id,
  slug: row.slug,
  name: row.name,
  logoUrl: row.has_logo ? `${origin}/workspaces/${row.id}/logo` : null,
  setupCompletedAt: row.setup_completed_at,
})
