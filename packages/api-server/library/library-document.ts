import { z } from 'zod'
import { type ArtifactRow, addVersion, createArtifact, TEXTS } from '../artifacts/save-artifact.ts'
import { notFound } from '../refusal.ts'
import { requestId } from '../store/once.ts'
import { idOf } from '../store/record-id.ts'
import { saveOnce } from '../store/save-once.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { AGREEMENTS, agreements } from './agreements.ts'
import type { LibraryDocument, LibraryDocumentWithContent, LibrarySection } from './records.ts'

export interface LibraryRow extends ArtifactRow {
  section: LibrarySection
  content: string
  source: 'founder' | 'agent'
}

function findDocument(store: Store, workspaceId: string, id: string): LibraryRow {
  const row = store.get<LibraryRow>(
    `SELECT a.*, v.content, v.source FROM artifacts a JOIN artifact_versions v ON v.id = a.version_id
     WHERE a.id = ? AND a.workspace_id = ? AND a.type IN ${TEXTS}`,
    id,
    workspaceId,
  )
  if (!row) throw notFound('document')
  return row
}

export const libraryDocument = (row: LibraryRow): LibraryDocument => ({
  id: row.id,
  title: row.title,
  section: row.section,
  revision: row.version_id,
  editable: true,
  updatedAt: row.updated_at,
  editedBy: row.source,
  type: row.type,
})

function documentIn(store: Store, workspaceId: string, id: string): LibraryDocumentWithContent {
  const row = findDocument(store, workspaceId, id)
  return { ...libraryDocument(row), content: row.content }
}

export const getCompanyLibraryDocument = inWorkspace
  .input(z.object({ id: idOf('artifacts') }))
  .query(({ ctx: { store, workspace }, input: { id } }) =>
    id === AGREEMENTS ? agreements(store, workspace) : documentIn(store, workspace.id, id),
  )

export const saveCompanyLibraryDocument = inWorkspace
  .input(
    z.object({
      /** Absent for a new document. */
      id: idOf('artifacts').optional(),
      expectedRevision: idOf('artifact_versions').optional(),
      title: z.string().trim().min(1).max(300),
      content: z.string().max(2_000_000),
      section: z.enum(['now', 'books', 'working']),
      requestId,
    }),
  )
  .mutation(({ ctx: { store, workspace }, input }) =>
    store.write(touch => {
      const { title, section, content } = input
      const { id } = saveOnce(store, workspace.id, 'saveCompanyLibraryDocument', input, {
        id: input.id,
        expectedRevision: input.expectedRevision,
        find: id => findDocument(store, workspace.id, id),
        revisionOf: row => row.version_id,
        write(known) {
          const saved = { title, content, source: 'founder' } as const
          const { artifactId, versionId } = known
            ? addVersion(store, touch, known, saved)
            : createArtifact(store, touch, workspace.id, { ...saved, type: 'document' })
          store.run('UPDATE artifacts SET section = ? WHERE id = ?', section, artifactId)
          return { id: artifactId, revision: versionId }
        },
      })
      return documentIn(store, workspace.id, id)
    }),
  )
