import { generateMediaAction, type MediaGenerationRequest } from '@quorvane/operating-contracts'
import { executor, type Settlement } from '../decisions/executor.ts'
import type { FalAccess } from '../integrations/fal/ask-fal.ts'
import { lendFile, submitJob } from '../integrations/fal/fal-jobs.ts'
import { falAccess } from '../integrations/fal-connection.ts'
import type { Means } from '../means.ts'
import { Refusal } from '../refusal.ts'
import { findGeneration, jobOf, setProgress } from './generation.ts'
import { pricedModel } from './models.ts'
import { referencesOf } from './quote.ts'
import { requireAllowed } from './spending.ts'

const TAKEN_ON: Settlement = { state: 'succeeded', summary: 'fal took the request on.' }

/** Asks fal for an approved video, once. What became of it is followed elsewhere, also after a restart. */
export const videoGenerator = executor(generateMediaAction, {
  place: () => '/assets',
  goesOn: true,

  check({ services, action }, { quote }) {
    falAccess(services, action.workspace_id)
    requireAllowed(services.store, action.workspace_id, quote.estimatedCostCents)
  },

  async outside({ services, action }, { request, quote }) {
    const { store } = services
    const access = falAccess(services, action.workspace_id)
    // Spending may have been paused since it was approved, and others that were approved with it went out before.
    requireAllowed(store, action.workspace_id, quote.estimatedCostCents)
    store.write(() =>
      store.insert('generations', {
        action_id: action.id,
        workspace_id: action.workspace_id,
        state: 'submitting',
        submitted_at: store.now().toISOString(),
      }),
    )
    const input = await inputOf(services, access, action.workspace_id, request)
    const job = await submitJob(access, `${pricedModel(request.model)!.prefix}/${request.mode}`, input)
    // Before anything else: whoever knows these gets what was paid for.
    store.write(() =>
      store.run(
        `UPDATE generations SET state = 'queued', request_id = ?, status_url = ?, response_url = ?
         WHERE action_id = ?`,
        job.requestId,
        job.statusUrl,
        job.responseUrl,
        action.id,
      ),
    )
    return TAKEN_ON
  },

  known({ services: { store }, action }) {
    const row = findGeneration(store, action.id)
    if (!row) return { state: 'failed', summary: 'Quorvane ended before anything was asked for. Ask again.' }
    return jobOf(row) ? TAKEN_ON : null
  },

  settled({ services: { store }, action }, _payload, state) {
    const row = findGeneration(store, action.id)
    if (!row || jobOf(row)) return
    if (state === 'failed') setProgress(store, action.id, 'failed')
    else setProgress(store, action.id, 'uncertain')
  },
})

async function inputOf(
  { store }: Means,
  access: FalAccess,
  workspaceId: string,
  request: MediaGenerationRequest,
) {
  const { images, videos } = referencesOf(store, workspaceId, request)
  const lend = async (files: typeof images) => {
    const addresses: string[] = []
    for (const { path, mimeType, title } of files)
      addresses.push(await lendFile(access, { path, mimeType, name: title }))
    return addresses
  }
  const imageUrls = await lend(images)
  const videoUrls = await lend(videos)
  if (request.mode === 'image-to-video' && !imageUrls[0])
    throw new Refusal('BAD_REQUEST', 'Choose one starting image.')
  return {
    prompt: request.prompt,
    // Left out, the model would choose the length, and the cost.
    duration: String(request.durationSeconds),
    resolution: request.resolution,
    aspect_ratio: request.mode === 'image-to-video' ? 'auto' : request.aspectRatio,
    generate_audio: request.generateAudio,
    ...(request.mode === 'image-to-video' && { image_url: imageUrls[0] }),
    ...(request.mode === 'reference-to-video' && { image_urls: imageUrls, video_urls: videoUrls }),
  }
}
