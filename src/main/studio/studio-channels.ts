// The studio's operations for the window. Each finds its workspace by a slug or by one of its projects.
import type { GenerationRequest, StudioStreamEvent } from '@shared/studio/generation.ts'
import { z } from 'zod'
import type { DesktopGate } from '../security/gate.ts'
import type { WorkspaceSelector } from '../storage/studio-services.ts'
import type { StudioServices } from '../storage/workspace-studio.ts'
import type { ApplicationWindow } from '../window/application-window.ts'
import type { LiveStudio } from './live-studio.ts'
import { createProjectWatch } from './project-watch.ts'

const text = z.string()
const NOT_BUILT = 'The designer is not part of this version of Quorvane yet.'

export function registerStudioIpc(
  gate: DesktopGate,
  {
    live,
    resolve,
    window,
  }: {
    live: LiveStudio
    resolve(selector: WorkspaceSelector): StudioServices
    window: ApplicationWindow
  },
): void {
  const ofWorkspace = (workspaceSlug: string) => live.handlersFor(resolve({ workspaceSlug }))
  const ofProject = (projectId: string) => live.handlersFor(resolve({ projectId }))
  const handle = gate.handleDesktopIpc
  const watch = createProjectWatch(window)

  /** Speaks to the window that asks now, and to no later one. */
  function senderFor({ isCurrent }: Pick<StudioServices, 'isCurrent'>) {
    const asking = window.current
    return (event: StudioStreamEvent) => {
      if (asking && asking === window.current && isCurrent()) window.push('studio:onStream', event)
    }
  }

  handle('studio:snapshot', [text], slug => ofWorkspace(slug).snapshot())
  handle('studio:setSetting', [z.unknown()], patch => {
    if (z.record(text, z.unknown()).safeParse(patch).success) live.handlersFor(resolve({})).setSetting(patch)
  })

  handle('studio:createProject', [text, text], (name, slug) => ofWorkspace(slug).createProject(name))
  handle('studio:renameProject', [text, text], (id, name) => ofProject(id).renameProject(id, name))
  handle('studio:deleteProject', [text], id => ofProject(id).deleteProject(id))
  handle('studio:restoreProject', [text, z.number()], (id, n) => ofProject(id).restoreProject(id, n))
  handle('studio:keepDraft', [text], id => ofProject(id).keepDraft(id))
  handle('studio:conversation', [text], id => ofProject(id).conversation(id))
  handle('studio:newConversation', [text], id => ofProject(id).newConversation(id))

  handle('studio:readPage', [text, text], (id, page) => ofProject(id).readPage(id, page))
  handle('studio:addPage', [text, text], (id, name) => ofProject(id).addPage(id, name))
  handle('studio:deletePage', [text, text], (id, page) => ofProject(id).deletePage(id, page))
  handle('studio:renamePage', [text, text, text], (id, page, name) =>
    ofProject(id).renamePage(id, page, name),
  )
  handle('studio:watchProject', [text], id => watch.open(id, () => resolve({ projectId: id })))
  handle('studio:unwatchProject', [text], id => watch.close(id))

  handle('studio:tokens', [text], slug => ofWorkspace(slug).tokens())
  handle('studio:changeTheme', [text, text], (words, slug) => ofWorkspace(slug).changeTheme(words))
  handle('studio:extract', [text, text], (codebase, slug) => ofWorkspace(slug).extract(codebase))
  handle('studio:applyProposed', [text, text], (id, slug) => ofWorkspace(slug).applyProposed(id))
  handle('studio:discardProposed', [text, text], (id, slug) => ofWorkspace(slug).discardProposed(id))
  handle('studio:rereadImportedTheme', [text], slug => {
    const services = resolve({ workspaceSlug: slug })
    return live.handlersFor(services).rereadImportedTheme(senderFor(services))
  })

  handle('studio:designDoc', [text], slug => ofWorkspace(slug).designDoc())
  handle('studio:promotions', [text], slug => ofWorkspace(slug).promotions())
  handle('studio:resolvePromotion', [text, z.coerce.boolean(), text], (id, accept, slug) =>
    ofWorkspace(slug).resolvePromotion(id, accept),
  )

  handle('studio:exportArtboard', [text, text, z.number()], (id, screen, scale) =>
    ofProject(id).exportArtboard(id, screen, scale),
  )
  const notBuilt = () => {
    throw new Error(NOT_BUILT)
  }
  handle('studio:importDesign', [text], slug => ofWorkspace(slug) && notBuilt())
  handle('studio:decomposeImport', [text], notBuilt)
  handle('studio:openHandoff', [text, z.unknown()], notBuilt)
  handle('studio:generate', [z.custom<GenerationRequest>()], notBuilt)
  handle('studio:flow', [z.custom<GenerationRequest>()], notBuilt)
  handle('studio:cancelGeneration', [text], () => false)
  handle('studio:prepareBuildHandoff', [text, z.number()], (id, n) =>
    ofProject(id).prepareBuildHandoff(id, n),
  )
}
