import type { Done } from '@shared/studio/generation.ts'
import type { WorkspaceDraft } from '@shared/studio/project.ts'
import { checkpointDocumentsForScreens, screenDocument } from '../../page-document/checkpoint-documents.ts'
import { readNativeSourceContext } from '../../reference-context/source-context.ts'
import { commitWorkspace } from '../../workspace/checkpoints/commit.ts'
import { isProjectBusy, whenProjectIsFree } from '../../workspace/locks/project-slot.ts'
import type { WorkspaceStore } from '../../workspace/store/workspace-store.ts'
import { liveScreens } from '../live/live-screens.ts'
import { refused } from '../studio-workspace.ts'

/** Makes what an unfinished turn left in the working tree the project's next checkpoint, as it is. */
export async function keepDraft(store: WorkspaceStore, projectId: string): Promise<Done> {
  try {
    const set = store.readSet(projectId)
    if (!set) return { ok: false, error: 'Project not found.' }
    const { draft } = set
    if (!draft) return { ok: true }
    const tree = store.workspacePath(projectId)
    if (draft.status === 'editing' || isProjectBusy(tree))
      return { ok: false, error: 'The import is still running. Stop it first.' }
    await whenProjectIsFree(tree, () => commitDraft(store, projectId, draft))
    return { ok: true }
  } catch (error) {
    return refused(error)
  }
}

async function commitDraft(store: WorkspaceStore, projectId: string, draft: WorkspaceDraft): Promise<void> {
  const input = { workspaceRoot: store.workspacePath(projectId), projectId }
  const found = await Promise.all(
    liveScreens(store, projectId).map(async screen => ({
      screen,
      // One that doesn't build stays in the tree, and joins with the turn that mends it.
      document: await screenDocument(input, screen).catch(() => undefined),
    })),
  )
  const documents = new Map(found.map(({ screen, document }) => [screen.id, document]))
  const screens = found.flatMap(({ screen, document }) => (document === undefined ? [] : [screen]))
  const built = await checkpointDocumentsForScreens({
    ...input,
    screens,
    keep: screen => documents.get(screen.id),
  })
  // Refuses a changed frozen file, which would count as the application's own once it is saved.
  readNativeSourceContext(store, projectId)
  commitWorkspace(store, projectId, {
    instruction: draft.instruction,
    receipt: JSON.stringify({ schemaVersion: 1, kind: 'kept-draft', screens: screens.length }),
    reviewStatus: 'unreviewed',
    screens,
    ...built,
  })
}
