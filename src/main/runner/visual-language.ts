// Sends a workspace's theme to the API server, so that runners elsewhere design in it.
import type { ApiFetch } from '../transport/api-fetch.ts'
import { type ClientRequestSettings, procedureRequest } from '../transport/client-request.ts'

export interface VisualLanguagePublisher {
  publish(workspaceSlug: string): Promise<void>
}

/** Publishes a workspace when it changed since it was last published; its runs never overlap. */
export function createVisualLanguagePublisher<Language>(deps: {
  /**
   * This is asked before collect in each run. A theme that changes in between is therefore
   * recorded under the older fingerprint, and the next publish sends it again.
   */
  fingerprint(workspaceSlug: string): Promise<string>
  /** None when there is nothing to send. */
  collect(workspaceSlug: string): Promise<Language | null>
  put(workspaceSlug: string, language: Language): Promise<void>
}): VisualLanguagePublisher {
  const published = new Map<string, string>()
  const chains = new Map<string, Promise<void>>()

  async function run(slug: string) {
    const fingerprint = await deps.fingerprint(slug)
    if (published.get(slug) === fingerprint) return
    const language = await deps.collect(slug)
    // Null from collect skips the upload but still records the fingerprint, so an unchanged
    // workspace is not collected again. If put throws, nothing is recorded and the next publish
    // tries again.
    if (language) await deps.put(slug, language)
    published.set(slug, fingerprint)
  }

  return {
    publish(slug) {
      const turn = (chains.get(slug) ?? Promise.resolve()).then(() => run(slug))
      // The chain keeps a version of the turn that cannot reject, so a failed run does not block
      // the runs queued behind it. The caller gets the turn itself and still sees the failure.
      chains.set(
        slug,
        turn.catch(() => {}),
      )
      return turn
    },
  }
}

export function visualLanguageFingerprint(
  themeRevision: string | null,
  projects: { id: string; origin?: string; headCheckpoint: number | null }[],
): string {
  // Theme revision "r7" with an imported project p1 at checkpoint 3 and a project without origin
  // gives "r7|p1:3". A missing checkpoint reads "p1:null", so the first checkpoint changes the
  // fingerprint.
  const designedElsewhere = projects
    .filter(({ origin }) => origin === 'import' || origin === 'code')
    .map(({ id, headCheckpoint }) => `${id}:${headCheckpoint}`)
  return `${themeRevision ?? 'none'}|${designedElsewhere.join(',')}`
}

export function createVisualLanguageUpload(deps: {
  request: ClientRequestSettings
  token(): string | null
  fetch: ApiFetch
}) {
  return async (workspaceSlug: string, language: unknown) => {
    const token = deps.token()
    if (!token) throw new Error('Sign in first.')
    const answer = await deps.fetch(
      procedureRequest(deps.request, {
        name: 'putWorkspaceVisualLanguage',
        token,
        timeoutMs: 60_000,
        body: { workspaceSlug, language },
      }),
    )
    if (!answer.ok) throw new Error(`The API answered ${answer.status}.`)
  }
}
