/*
 * Runs a design job for an initiative through runStudioJob and ends with one terminated event that
 * carries the outcome. The context comes from the API and is completed here with the published
 * look, a ready model and the initiative's packet. Generation goes through the shared open turns,
 * and the design is delivered through the same API client, which holds the job's credential and
 * signal. Without a session the job throws before services or API are touched.
 */
import type { DesignDelivery, DesktopRunnerOptions, TerminatedEvent } from '@quorvane/native-runtime'
import {
  followVisualLanguage,
  runStudioJob,
  type StudioJobContext,
  type VisualLanguage,
} from '@quorvane/studio'
import type { StudioStreamEvent } from '@shared/studio/generation.ts'
import type { NativeRuntime } from '../runner/native-runtime.ts'
import type { StudioServices } from '../storage/workspace-studio.ts'
import type { ApplicationWindow } from '../window/application-window.ts'
import { initiativePacket } from './initiative-packet.ts'
import type { LiveStudio } from './live-studio.ts'
import type { OpenTurns } from './open-turns.ts'

/** Designs for initiatives, on the same studio that the canvas uses: one draft is never taken for another's. */
export function createDesktopStudioJobs(deps: {
  runtime: NativeRuntime
  live: LiveStudio
  turns: OpenTurns
  /** Shows how a design goes, if its project is open there. */
  window: ApplicationWindow
  /** The workspace's services; the founder's selection stays. */
  services(workspaceSlug: string): StudioServices
  /** Quorvane's own data, which no designer reads. */
  privateFolders: readonly string[]
  apiOrigin: string
  sessionToken(): string | null
  fetch: typeof fetch
}): DesktopRunnerOptions['studio'] {
  return async function* (job, { executionId, signal }): AsyncGenerator<TerminatedEvent> {
    const credential = deps.sessionToken()
    // A generator's body starts with the first next(), so this error reaches whoever iterates, not
    // whoever calls the function.
    if (!credential) throw new Error('Sign in to run design jobs on this Mac.')
    const services = deps.services(job.workspaceSlug)
    const api = deps.runtime.createDesignJobApi({
      apiUrl: deps.apiOrigin,
      credential,
      jobId: job.jobId,
      executionId,
      signal,
      fetch: deps.fetch,
    })
    const handlers = deps.live.handlersFor(services)
    const tell = (event: StudioStreamEvent) => {
      // Asked anew for each event, because the workspace may stop being current during a turn.
      // Only the display stops then; the job itself goes on.
      if (services.isCurrent()) deps.window.push('studio:onStream', event)
    }
    const outcome = await runStudioJob(
      job,
      {
        handlers: { ...handlers, generate: request => deps.turns.run(handlers, request, tell) },
        store: services.workspaceStore,
      },
      {
        context: async () => {
          // These three are taken out of the spread because each is converted below; the other
          // fields pass through unchanged. An absent previous skips the schema, which would
          // otherwise be asked to parse nothing.
          const { previous, initiativeContext: initiative, visualLanguage, ...context } = await api.context()
          return {
            ...context,
            visualReferences: publishedLook(services, visualLanguage),
            model: await deps.live.readyModel(services),
            initiativeContext: await initiativePacket(
              initiative,
              services,
              deps.runtime,
              deps.privateFolders,
            ),
            previous: previous && deps.runtime.previousHandoffSchema.parse(previous),
          } as StudioJobContext
        },
        deliver: delivery => api.deliver(delivery as unknown as DesignDelivery),
      },
      signal,
    )
    yield { type: 'terminated', outcome }
  }
}

/** A design without the company's look is better than none. */
function publishedLook(services: StudioServices, language: unknown) {
  const { studioStore, workspaceSlug, workspaceStore: store } = services
  // The theme lookup is inside the try too, so a failure there also gives an empty list instead of
  // ending the job.
  try {
    const activeTheme = services.themeAuthorityFor(workspaceSlug).active()
    return language
      ? followVisualLanguage({ store, studioStore, workspaceSlug, activeTheme }, language as VisualLanguage)
      : []
  } catch (error) {
    console.warn('[studio] The published look can’t be used.', error)
    return []
  }
}
