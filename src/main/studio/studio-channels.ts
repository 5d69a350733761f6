// The studio's operations for the window. Each finds its workspace by a slug or by one of its projects.
import { openHandoff, parseGenerationRequest } from '@quorvane/studio'
import type { GenerationRequest, GenerationResult, StudioStreamEvent } from '@shared/studio/generation.ts'
import { z } from 'zod'
import type { NativeRuntime } from '../runner/native-runtime.ts'
import type { DesktopGate } from '../security/gate.ts'
import { isProjectId, type WorkspaceSelector } from '../storage/studio-services.ts'
import { requireWorkspaceSlug } from '../storage/workspace-slug.ts'
import type { StudioServices } from '../storage/workspace-studio.ts'
import type { ApplicationWindow } from '../window/application-window.ts'
import type { LiveStudio } from './live-studio.ts'
import type { OpenTurns } from './open-turns.ts'
import { createProjectWatch } from './project-watch.ts'

const text = z.string()
/** Read by the turn, which refuses what it can't use. */
const generationRequest = z.custom<GenerationRequest>()

/**
 * Hands the id back so that a check can stand inside a call. A malformed id such as `../set-a`
 * fails here, before a workspace is looked up.
 */
function requireProjectId(id: string): string {
  if (isProjectId(id)) return id
  throw new Error('Invalid project id')
}

/**
 * Binds each channel to its argument schemas and its handler at the gate. Services are resolved
 * anew for each call, so a call after a change of account or workspace gets what `resolve` answers
 * then. What outlives a call, such as a running turn or the watch, keeps the services that it
 * began with and asks `isCurrent` before it speaks to the window.
 */
export function registerStudioIpc(
  gate: DesktopGate,
  {
    live,
    handoffSchema,
    onImported,
    resolve,
    turns,
    window,
  }: {
    live: LiveStudio
    handoffSchema: NativeRuntime['previousHandoffSchema']
    /** A workspace has a new design of its own. */
    onImported(workspaceSlug: string): void
    /**
     * Takes a slug, a project id or, for settings, an empty selector.
     */
    resolve(selector: WorkspaceSelector): StudioServices
    turns: OpenTurns
    window: ApplicationWindow
  },
): void {
  // The slug is checked first, so a malformed one is refused as such and never reaches `resolve`.
  const servicesOf = (slug: string) => resolve({ workspaceSlug: requireWorkspaceSlug(slug) })
  const ofWorkspace = (slug: string) => live.handlersFor(servicesOf(slug))
  const ofProject = (projectId: string) => live.handlersFor(resolve({ projectId }))
  const handle = gate.handleDesktopIpc
  const watch = createProjectWatch(window)

  /** Speaks to the window that asks now, and to no later one. */
  function senderFor({ isCurrent }: Pick<StudioServices, 'isCurrent'>) {
    // Held from the moment the sender is made. With no window at that time, the sender drops
    // whatever it is given.
    const asking = window.current
    return (event: StudioStreamEvent) => {
      // Events for a replaced window or an outdated account are dropped without an error, and the
      // work that sends them goes on. The first test matters when there is no window: two
      // undefined values would count as the same one.
      if (asking && asking === window.current && isCurrent()) window.push('studio:onStream', event)
    }
  }

  handle('studio:snapshot', [text, text.nullish()], (slug, id) => ofWorkspace(slug).snapshot(id))
  // The gate lets any value through, and one that isn't a record is ignored here instead of
  // refused: `['a']` leaves the settings as they were. The empty selector stands for the workspace
  // that was opened last.
  handle('studio:setSetting', [z.unknown()], patch => {
    if (z.record(text, z.unknown()).safeParse(patch).success) live.handlersFor(resolve({})).setSetting(patch)
  })

  handle('studio:projects', [text], slug => ofWorkspace(slug).projects())
  // A new project has no id to find its workspace by, so the slug comes along, after the name.
  handle('studio:createProject', [text, text], (name, slug) => ofWorkspace(slug).createProject(name))
  handle('studio:renameProject', [text, text], (id, name) => ofProject(id).renameProject(id, name))
  handle('studio:deleteProject', [text], id => ofProject(id).deleteProject(id))
  handle('studio:versions', [text, text.nullable()], (id, page) => ofProject(id).versions(id, page))
  handle('studio:restoreProject', [text, z.number()], (id, n) => ofProject(id).restoreProject(id, n))
  handle('studio:keepDraft', [text], id => ofProject(id).keepDraft(id))
  handle('studio:conversation', [text], id => ofProject(id).conversation(id))
  handle('studio:conversationImage', [text, text], (id, hash) => ofProject(id).conversationImage(id, hash))
  handle('studio:newConversation', [text], id => ofProject(id).newConversation(id))

  handle('studio:readPage', [text, text], (id, page) => ofProject(id).readPage(id, page))
  handle('studio:addPage', [text, text], (id, name) => ofProject(id).addPage(id, name))
  handle('studio:deletePage', [text, text], (id, page) => ofProject(id).deletePage(id, page))
  handle('studio:renamePage', [text, text, text], (id, page, name) =>
    ofProject(id).renamePage(id, page, name),
  )
  handle('studio:watchProject', [text], id => {
    // Comes before the watch is opened, as the id becomes part of a path on disk.
    requireProjectId(id)
    watch.open(id, () => resolve({ projectId: id }))
    // The sender is made for each event, not once, so each goes to the window and services of that
    // moment.
    turns.tellAgain(id, event => senderFor(resolve({ projectId: id }))(event))
  })
  // Resolves no services, so a watch can still be closed once the account no longer reaches the
  // project.
  handle('studio:unwatchProject', [text], id => watch.close(requireProjectId(id)))

  async function generate(value: GenerationRequest): Promise<GenerationResult> {
    // A malformed request fails here, before its project is looked up or a turn begins.
    const request = parseGenerationRequest(value)
    const services = resolve({ projectId: request.projectId })
    const result = await turns.run(live.handlersFor(services), request, senderFor(services))
    // A turn can outlast the account or workspace that it began in. Its result is then withheld
    // from the caller, though the turn itself has already run.
    if (!services.isCurrent()) throw new Error('The account or workspace changed.')
    return result
  }
  handle('studio:generate', [generationRequest], generate)
  handle('studio:flow', [generationRequest], generate)
  // Handed over without its object, so `cancel` has to work without `this`.
  handle('studio:cancelGeneration', [text], turns.cancel)

  handle('studio:importDesign', [text], async slug => {
    // Resolved once, so that the handlers and the sender share the same services. `onImported` is
    // told only of an import that succeeded.
    const services = servicesOf(slug)
    const result = await live.handlersFor(services).importDesign(senderFor(services))
    if (result.ok) onImported(slug)
    return result
  })
  handle('studio:decomposeImport', [text], id => ofProject(id).decomposeImport(id))

  handle('studio:tokens', [text], slug => ofWorkspace(slug).tokens())
  handle('studio:changeTheme', [text, text], (words, slug) => ofWorkspace(slug).changeTheme(words))
  handle('studio:extract', [text, text], (codebase, slug) => ofWorkspace(slug).extract(codebase))
  handle('studio:screensOffTheme', [text], id => ofProject(id).screensOffTheme(id))
  handle('studio:applyProposed', [text, text], (id, slug) => ofWorkspace(slug).applyProposed(id))
  handle('studio:discardProposed', [text, text], (id, slug) => ofWorkspace(slug).discardProposed(id))
  handle('studio:rereadImportedTheme', [text], slug => {
    const services = servicesOf(slug)
    return live.handlersFor(services).rereadImportedTheme(senderFor(services))
  })

  handle('studio:designDoc', [text], slug => ofWorkspace(slug).designDoc())
  handle('studio:promotions', [text], slug => ofWorkspace(slug).promotions())
  // Coercion follows JavaScript truthiness: 0 and null decline, while any text that isn't empty
  // accepts, even 'false'.
  handle('studio:resolvePromotion', [text, z.coerce.boolean(), text], (id, accept, slug) =>
    ofWorkspace(slug).resolvePromotion(id, accept),
  )

  // `wish` carries the remaining arguments on in their order. The last is either 'dark' or left
  // out.
  handle('studio:exportArtboard', [text, text, z.number(), z.literal('dark').optional()], (id, ...wish) =>
    ofProject(id).exportArtboard(id, ...wish),
  )
  const titledHandoff = handoffSchema.extend({ title: text.min(1).max(160) })
  handle('studio:openHandoff', [text, z.unknown()], async (workspaceSlug, source) => {
    const { workspaceStore } = servicesOf(workspaceSlug)
    // Parsed here, not at the gate, so the slug is judged before the source. The title, of 1 to
    // 160 characters, is then split off and the rest is passed on as the previous handoff.
    const { title, ...previous } = titledHandoff.parse(source)
    return { projectId: await openHandoff(workspaceStore, { workspaceSlug, title, previous }) }
  })
  handle('studio:prepareBuildHandoff', [text, z.number()], (id, n) =>
    ofProject(requireProjectId(id)).prepareBuildHandoff(id, n),
  )
}
