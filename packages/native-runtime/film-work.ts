// Films on this device: a cut is rendered here and sent to the library, and an agent is shown what a film looks like.
import type { RunnerOffer, RunnerWork } from '@quorvane/api-server'
import type { VideoDocument } from '@quorvane/operating-contracts'
import { type ApiAccess, NoFile, openMedia, sendFile } from './api-client.ts'
import { persist } from './retries.ts'
import type { DesktopRunnerOptions, FilmStudio } from './runtime.ts'
import type { Outcome, WorkContext } from './work-context.ts'

/** None when the application closes meanwhile: the server then gives the cut to whoever opens next. */
export async function renderCut(
  document: VideoDocument,
  { executionId, workspaceSlug }: RunnerOffer,
  { options, client, access, signal }: WorkContext,
): Promise<Outcome | null> {
  try {
    const film = await filmsOf(options).render(document, means(access, signal))
    const storageKey = await persist(() => sendFile(access, { workspaceSlug, file: film }, signal), signal)
    if (storageKey) await persist(() => client.deliverRunnerCut.mutate({ executionId, storageKey }), signal)
    return signal.aborted ? null : { kind: 'completed' }
  } catch (error) {
    if (signal.aborted) return null
    throw error
  }
}

export const takeStills = (
  { mediaId, atSeconds }: Extract<RunnerWork, { kind: 'stills' }>,
  { options, access, signal }: WorkContext,
) => filmsOf(options).stills(mediaId, atSeconds, means(access, signal))

const means = (access: ApiAccess, signal: AbortSignal) => ({
  signal,
  read: (mediaId: string) => readWhole(access, mediaId, signal),
})

/** The server may end while a file is read. It starts again, and no film is given up for that. */
async function readWhole(access: ApiAccess, mediaId: string, signal: AbortSignal) {
  const file = await persist(async () => {
    try {
      const { body, type } = await openMedia(access, mediaId, signal)
      return await new Response(body, { headers: { 'content-type': type } }).blob()
    } catch (error) {
      if (error instanceof NoFile) return error
      throw error
    }
  }, signal)
  if (file instanceof NoFile) throw file
  if (!file) throw signal.reason
  return { body: file.stream(), type: file.type }
}

function filmsOf({ films }: DesktopRunnerOptions): FilmStudio {
  if (!films) throw new Error('This device does not render films.')
  return films
}
