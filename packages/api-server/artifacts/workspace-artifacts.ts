import { z } from 'zod'
import { notFound } from '../refusal.ts'
import { once, requestId } from '../store/once.ts'
import { owned } from '../store/owned.ts'
import { idOf } from '../store/record-id.ts'
import { inWorkspace, signedIn } from '../trpc.ts'
import {
  type ArtifactRow,
  addVersion,
  createArtifact as create,
  type SavedVersion,
  TEXTS,
} from './save-artifact.ts'

const content = z.string().max(2_000_000)
const tags = z.array(z.string().max(100)).max(50)

export interface ArtifactSummary {
  id: string
  title: string
  type: string
  tags: string[]
  updatedAt: string
}

/** Which kinds of document the company has, for whoever needs no more than that. */
export const getCompanyContext = inWorkspace.query(({ ctx }): { artifacts: { type: string }[] } => ({
  artifacts: ctx.store.all('SELECT DISTINCT type FROM artifacts WHERE workspace_id = ?', ctx.workspace.id),
}))

export const listWorkspaceArtifacts = inWorkspace.query(({ ctx }): ArtifactSummary[] =>
  ctx.store
    .all<ArtifactRow>(
      `SELECT * FROM artifacts WHERE workspace_id = ? AND type NOT IN ('operating_document', 'support_notes') ORDER BY rowid`,
      ctx.workspace.id,
    )
    .map(row => ({
      id: row.id,
      title: row.title,
      type: row.type,
      tags: JSON.parse(row.tags) as string[],
      updatedAt: row.updated_at,
    })),
)

export const createArtifact = inWorkspace
  .input(
    z.object({
      title: z.string().trim().min(1).max(300),
      content,
      type: z.literal('document'),
      tags,
      requestId,
    }),
  )
  .mutation(
    ({ ctx: { store, workspace }, input }): SavedVersion =>
      store.write(touch =>
        once(store, workspace.id, 'createArtifact', input, () => {
          const { requestId: _, ...document } = input
          return create(store, touch, workspace.id, { ...document, source: 'founder' })
        }),
      ),
  )

export const updateArtifact = signedIn
  .input(z.object({ artifactId: idOf('artifacts'), content, tags, requestId }))
  .mutation(
    ({ ctx: { store, account }, input }): SavedVersion =>
      store.write(touch => {
        const artifact = owned<ArtifactRow>(store, account.id, 'artifacts', input.artifactId)
        if (!store.get(`SELECT 1 FROM artifacts WHERE id = ? AND type IN ${TEXTS}`, artifact.id))
          throw notFound('document')
        return once(store, artifact.workspace_id, 'updateArtifact', input, () =>
          addVersion(store, touch, artifact, { content: input.content, tags: input.tags, source: 'founder' }),
        )
      }),
  )
