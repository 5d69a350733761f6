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
