import type { StudioServices } from '../storage/workspace-studio.ts'
import type { ApplicationWindow } from '../window/application-window.ts'
import { watchWorkspace } from './watch-workspace.ts'

/** The one project whose working tree the window follows. */
export function createProjectWatch(window: ApplicationWindow) {
  let watched:
    | { projectId: string; services: StudioServices; tree: ReturnType<typeof watchWorkspace>; end(): void }
    | undefined

  function end() {
    watched?.end()
    watched = undefined
  }

  return {
    open(projectId: string, findServices: () => StudioServices): void {
      const services = findServices()
      if (watched?.projectId === projectId && watched.services === services) return
      end()
      const tell = (paths: string[]) => {
        if (services.isCurrent()) window.push('studio:onStream', { type: 'workspace-live', projectId, paths })
        else end()
      }
      const tree = watchWorkspace(services.workspaceStore.workspacePath(projectId), tell)
      // What was written after the window read the project, and before the watch stood, is told by nothing else.
      void tree.ready.then(() => watched?.tree === tree && tell([]))
      const forget = window.current?.onClosed(end)
      watched = {
        projectId,
        services,
        tree,
        end() {
          forget?.()
          void tree.close()
        },
      }
    },
    close(projectId: string): void {
      if (watched?.projectId === projectId) end()
    },
  }
}
