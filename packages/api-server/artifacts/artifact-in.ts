import type { Store } from '../store/store.ts'
import type { ArtifactRow } from './save-artifact.ts'

/** A workspace's document with the text that stands now. */
export const artifactIn = (store: Store, workspaceId: string, id: string) =>
  store.get<ArtifactRow & { content: string }>(
    `SELECT a.*, v.content FROM artifacts a JOIN artifact_versions v ON v.id = a.version_id
     WHERE a.id = ? AND a.workspace_id = ?`,
    id,
    workspaceId,
  )

/** The document of which a company has only one. */
export const onlyArtifact = (
  store: Store,
  workspaceId: string,
  type: 'company_profile' | 'company_design' | 'support_notes',
) =>
  store.get<ArtifactRow & { content: string }>(
    `SELECT a.*, v.content FROM artifacts a JOIN artifact_versions v ON v.id = a.version_id
     WHERE a.workspace_id = ? AND a.type = ? ORDER BY a.rowid DESC LIMIT 1`,
    workspaceId,
    type,
  )
