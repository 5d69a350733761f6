import type { Done } from '@shared/studio/generation.ts'
import type { ConversationMessage, PageVersion, ProjectSummary } from '@shared/studio/project.ts'
import { isRecord } from '@shared/studio/record.ts'
import { restoreWorkspaceCheckpoint } from '../../workspace/checkpoints/restore.ts'
import { isProjectBusy } from '../../workspace/locks/project-slot.ts'
import { listVersions } from '../../workspace/pages/page-history.ts'
import { raiseSystemFailure, refused, type StudioWorkspace } from '../studio-workspace.ts'
import { listedProject, summaryOf, UNTITLED_PROJECT } from './snapshot.ts'

export function createProjectOperations(workspace: StudioWorkspace) {
  const { studioStore, workspaceSlug, workspaceStore: store } = workspace
  const nameFor = (wanted: string) => wanted.trim() || UNTITLED_PROJECT

  return {
    projects: (): ProjectSummary[] => store.listSets().map(set => listedProject(store, set)),

    createProject: (name: string): ProjectSummary =>
      summaryOf(store, store.createSet(nameFor(name), workspaceSlug)),

    renameProject(projectId: string, name: string): ProjectSummary | null {
      try {
        return summaryOf(store, store.renameSet(projectId, nameFor(name)))
      } catch (error) {
        raiseSystemFailure(error)
        return null
      }
    },

    /** False for the last project, which always stays, and for one that a turn works on. */
    deleteProject(projectId: string): boolean {
      try {
        const isDamaged = store.listDamagedSets().some(({ id }) => id === projectId)
        const isLast = !isDamaged && store.listSets().length < 2
        if (isLast || isProjectBusy(store.workspacePath(projectId))) return false
        store.deleteSet(projectId)
        return true
      } catch {
        return false
      }
    },

    conversation: (projectId: string): ConversationMessage[] => store.readConversation(projectId),
    conversationImage: (projectId: string, hash: string): string | null =>
      store.readConversationImage(projectId, hash) ?? null,
    newConversation: (projectId: string) => store.clearConversation(projectId),

    versions: (projectId: string, pageId: string | null): PageVersion[] =>
      listVersions(store, projectId, pageId),

    restoreProject(projectId: string, checkpoint: number): Done {
      try {
        if (isProjectBusy(store.workspacePath(projectId)))
          throw new Error('The designer is working on this project. Stop it before you restore a version.')
        restoreWorkspaceCheckpoint(store, projectId, checkpoint)
        return { ok: true }
      } catch (error) {
        return refused(error)
      }
    },

    /** The effort has a setting of its own name, and is never saved under the one of a request. */
    setSetting(patch: unknown): void {
      if (!isRecord(patch)) return
      const { reasoningEffort: _, ...settings } = patch
      studioStore.patchSettings(settings)
    },
  }
}
