import type { StudioServices } from '../storage/workspace-studio.ts'
import type { ApplicationWindow } from '../window/application-window.ts'
import { watchWorkspace } from './watch-workspace.ts'

/** The one project whose working tree the window follows. */
export function createProjectWatch(window: ApplicationWindow) {
  let watched: { projectId: string; services: StudioServices; end(): void } | undefined

  function end() {
    watched?.end()
    watched = undefined
  }

  return {
    open(projectId: string, findServices: () => StudioServices): void {
      const services = findServices()
      if (watched?.projectId === projectId && watched.services === services) return
      end()
      const tree = watchWorkspace(services.workspaceStore.workspacePath(projectId), paths => {
        if (services.isCurrent()) window.push('studio:onStream', { type: 'workspace-live', projectId, paths })
        else end()
      })
      const forget = window.current?.onClosed(end)
      watched = {
        projectId,
        services,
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
