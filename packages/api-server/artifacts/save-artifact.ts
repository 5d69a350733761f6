import { randomUUID } from 'node:crypto'
import { sha256 } from '../store/canonical-json.ts'
import type { Store, Touch } from '../store/store.ts'

export interface ArtifactRow {
  id: string
  workspace_id: string
  title: string
  type: string
  tags: string
  version_id: string
  created_at: string
  updated_at: string
}

/**
 * The types that people and agents write freely. The others have rules of their own: measurements and designs are
 * evidence, guidance changes with the founder's approval.
 */
export const TEXTS = "('document', 'plan', 'company_profile', 'company_design')"

/** Where the library keeps what is the company's own; everything else begins among its books. */
const SECTIONS: Partial<Record<string, string>> = { company_profile: 'now', company_design: 'working' }

export interface SavedVersion {
  artifactId: string
  versionId: string
  contentHash: string
}

interface Content {
  content: string
  /** Another name from now on. */
  title?: string
  tags?: string[]
  /** Who wrote it, for the history. */
  source: 'founder' | 'agent'
  /** Why it was saved, for the history. */
  reason?: string
}

export function createArtifact(
  store: Store,
  touch: Touch,
  workspaceId: string,
  { title, type, ...content }: Content & { title: string; type: string },
): SavedVersion {
  const id = randomUUID()
  const at = store.now().toISOString()
  store.insert('artifacts', {
    id,
    workspace_id: workspaceId,
    title,
    type,
    section: SECTIONS[type],
    version_id: '',
    created_at: at,
    updated_at: at,
  })
  return addVersion(store, touch, { id, workspace_id: workspaceId }, content)
}

/** Saves a new version; earlier ones stay as they are. */
export function addVersion(
  store: Store,
  touch: Touch,
  { id, workspace_id }: Pick<ArtifactRow, 'id' | 'workspace_id'>,
  { content, title, tags, source, reason }: Content,
): SavedVersion {
  const versionId = randomUUID()
  const contentHash = sha256(content)
  const at = store.now().toISOString()
  store.insert('artifact_versions', {
    id: versionId,
    workspace_id,
    artifact_id: id,
    content,
    content_hash: contentHash,
    source,
    reason,
    created_at: at,
  })
  store.run(
    `UPDATE artifacts SET version_id = ?, title = ifnull(?, title), tags = ifnull(?, tags), updated_at = ?
     WHERE id = ?`,
    versionId,
    title ?? null,
    tags ? JSON.stringify(tags) : null,
    at,
    id,
  )
  touch({ workspaceId: workspace_id, entity: 'artifact', id })
  return { artifactId: id, versionId, contentHash }
}
