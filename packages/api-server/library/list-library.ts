import { z } from 'zod'
import { TEXTS } from '../artifacts/save-artifact.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import type { WorkspaceRow } from '../workspaces/workspace.ts'
import { agreements } from './agreements.ts'
import { type LibraryRow, libraryDocument } from './library-document.ts'
import type { LibraryDocument } from './records.ts'

const documentsOf = (store: Store, workspace: WorkspaceRow): LibraryDocument[] => {
  const { content: _, ...live } = agreements(store, workspace)
  const written = store
    .all<LibraryRow>(
      `SELECT a.*, v.source FROM artifacts a JOIN artifact_versions v ON v.id = a.version_id
       WHERE a.workspace_id = ? AND a.type IN ${TEXTS} ORDER BY a.rowid`,
      workspace.id,
    )
    .map(libraryDocument)
  return [...written, live]
}

export const listCompanyLibrary = inWorkspace.query(({ ctx }) => documentsOf(ctx.store, ctx.workspace))

/** A library begins empty: agents and the founder fill it. */
export const initializeCompanyLibrary = inWorkspace
  .input(z.object({ documents: z.array(z.never()) }))
  .mutation(({ ctx }) => documentsOf(ctx.store, ctx.workspace))
