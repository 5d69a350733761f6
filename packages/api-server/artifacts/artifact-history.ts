// Any document by its id alone, with all that it ever said.
import { z } from 'zod'
import { notFound } from '../refusal.ts'
import { owned } from '../store/owned.ts'
import { idOf } from '../store/record-id.ts'
import { signedIn } from '../trpc.ts'
import type { ArtifactDocument, ArtifactVersion, ArtifactVersionDetail } from './records.ts'
import type { ArtifactRow } from './save-artifact.ts'

const inArtifact = signedIn.input(z.object({ artifactId: idOf('artifacts') }))

export const getArtifact = inArtifact.query(
  ({ ctx: { store, account }, input }): ArtifactDocument | null =>
    store.get<ArtifactDocument>(
      `SELECT a.id, a.title, a.type, v.content, a.updated_at AS updatedAt FROM artifacts a
         JOIN artifact_versions v ON v.id = a.version_id JOIN workspaces w ON w.id = a.workspace_id
       WHERE a.id = ? AND w.owner_id = ?`,
      input.artifactId,
      account.id,
    ) ?? null,
)

/** The version before this one, by the order in which they were saved. */
const EARLIER = `(SELECT rowid FROM artifact_versions e
  WHERE e.artifact_id = v.artifact_id AND e.rowid < v.rowid ORDER BY e.rowid DESC LIMIT 1)`

const LISTED = `v.id, v.created_at AS createdAt, v.reason,
  CASE WHEN ${EARLIER} IS NULL THEN 'initial' WHEN v.source = 'founder' THEN 'user_edit' ELSE 'agent_run' END AS source`

export const listArtifactVersions = inArtifact.query(
  ({ ctx: { store, account }, input }): ArtifactVersion[] => {
    const { id } = owned<ArtifactRow>(store, account.id, 'artifacts', input.artifactId)
    return store.all(
      `SELECT ${LISTED}, substr(v.content_hash, 1, 8) AS shortHash FROM artifact_versions v
       WHERE v.artifact_id = ? ORDER BY v.rowid DESC`,
      id,
    )
  },
)

export const getArtifactVersion = signedIn
  .input(z.object({ versionId: idOf('artifact_versions') }))
  .query(({ ctx: { store, account }, input }): ArtifactVersionDetail => {
    const version = store.get<ArtifactVersionDetail>(
      `SELECT ${LISTED}, v.content AS newContent,
         ifnull((SELECT content FROM artifact_versions WHERE rowid = ${EARLIER}), '') AS previousContent
       FROM artifact_versions v JOIN workspaces w ON w.id = v.workspace_id WHERE v.id = ? AND w.owner_id = ?`,
      input.versionId,
      account.id,
    )
    if (!version) throw notFound('version')
    return version
  })
