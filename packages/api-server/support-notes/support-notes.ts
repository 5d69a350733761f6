// What the support team knows by heart: one text a company, read on every case, kept by its agent and the founder.
import { z } from 'zod'
import { onlyArtifact } from '../artifacts/artifact-in.ts'
import { addVersion, createArtifact } from '../artifacts/save-artifact.ts'
import { Refusal } from '../refusal.ts'
import { requireCurrent } from '../store/current.ts'
import { fieldOf } from '../store/record-id.ts'
import type { Store, Touch } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import type { CxNotesDocument } from './records.ts'

/** Every case is given the whole text. */
const LIMIT = 20_000

const storedNotes = (store: Store, workspaceId: string) => onlyArtifact(store, workspaceId, 'support_notes')

export function notesOf(store: Store, workspaceId: string): CxNotesDocument {
  const stored = storedNotes(store, workspaceId)
  return {
    id: stored?.id ?? '',
    content: stored?.content ?? '',
    revision: stored?.version_id ?? '',
    limit: LIMIT,
  }
}

export const notesInput = z.object({
  content: z.string().max(10 * LIMIT),
  /** Empty for the first text. */
  expectedRevision: fieldOf('artifact_versions.id'),
  reason: z.string().trim().max(2000),
})

export function saveNotes(
  store: Store,
  touch: Touch,
  workspaceId: string,
  { content, expectedRevision, reason }: z.output<typeof notesInput>,
  source: 'founder' | 'agent',
): CxNotesDocument {
  const stored = storedNotes(store, workspaceId)
  requireCurrent(stored?.version_id ?? '', expectedRevision)
  if (!content.trim()) throw new Refusal('BAD_REQUEST', 'Write something before saving the notes.')
  const saved = { content: `${content.trim()}\n`, reason, source }
  if (saved.content.length > LIMIT)
    throw new Refusal('BAD_REQUEST', `The notes may hold ${LIMIT.toLocaleString('en-US')} characters.`)
  if (stored) addVersion(store, touch, stored, saved)
  else createArtifact(store, touch, workspaceId, { ...saved, title: 'CX notes', type: 'support_notes' })
  return notesOf(store, workspaceId)
}

export const getCxNotes = inWorkspace.query(({ ctx }) => notesOf(ctx.store, ctx.workspace.id))

export const saveCxNotes = inWorkspace
  .input(notesInput)
  .mutation(({ ctx: { store, workspace }, input }) =>
    store.write(touch => saveNotes(store, touch, workspace.id, input, 'founder')),
  )
