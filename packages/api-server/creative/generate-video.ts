/*
 * Sends an approved video request to fal and records enough to follow it later. `check` looks at
 * the connection and the spending; `outside` lends the reference files, writes a `submitting` row,
 * submits the job and stores where fal tells of it. The rest builds on that order: `known` and
 * `settled` read from the row how far a request came. Success here means that fal took the job on,
 * not that a film exists.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { generateMediaAction, type MediaGenerationRequest } from '@quorvane/operating-contracts'
import { requireWanted } from '../decisions/execution.ts'
import { executor, type Settlement } from '../decisions/executor.ts'
import { tellConversation } from '../decisions/tell-conversation.ts'
import type { FalAccess } from '../integrations/fal/ask-fal.ts'
import { lendFile, submitJob } from '../integrations/fal/fal-jobs.ts'
import { falAccess } from '../integrations/fal-connection.ts'
import type { Means } from '../means.ts'
import { Refusal } from '../refusal.ts'
import { isStorageFault } from '../store/store.ts'
import { findGeneration, jobOf, setProgress } from './generation.ts'
import { pricedModel } from './models.ts'
import { referencesOf } from './quote.ts'
import { requireAllowed } from './spending.ts'

export const TAKEN_ON: Settlement = { state: 'succeeded', summary: 'fal took the request on.' }

/** Asks fal for an approved video, once. What became of it is followed elsewhere, also after a restart. */
export const videoGenerator = executor(generateMediaAction, {
  place: (_payload, { id }) => `/assets?generation=${id}`,
  goesOn: true,

  check({ services, action }, { quote }) {
    falAccess(services, action.workspace_id)
    requireAllowed(services.store, action.workspace_id, quote.estimatedCostCents)
  },

  async outside({ services, action, executionId, tryWrite }, { request, quote }) {
    const { store } = services
    const access = falAccess(services, action.workspace_id)
    // Lending files takes its time and costs nothing.
    const input = await inputOf(services, access, action.workspace_id, request)
    // Written on its own before the request goes out: from here on a row means that fal may have
    // been asked, which `known` relies on. A fault while lending files comes earlier and leaves no
    // row.
    store.write(() => {
      requireWanted(store, executionId)
      // Spending may have been paused since it was approved, and others that were approved with it went out before.
      requireAllowed(store, action.workspace_id, quote.estimatedCostCents)
      store.insert('generations', {
        action_id: action.id,
        workspace_id: action.workspace_id,
        state: 'submitting',
        submitted_at: store.now().toISOString(),
      })
    })
    const job = await tryWrite(() =>
      submitJob(access, `${pricedModel(request.model)!.prefix}/${request.mode}`, input),
    )
    // Before anything else: whoever knows these gets what was paid for.
    await writeOnceThereIsRoom(services, () =>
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

  // Without a row nothing went out, so it failed for certain. A row with all three job fields
  // means that fal took it on. A row without them may stand for a request whose answer got lost,
  // and null leaves that open.
  known({ services: { store }, action }) {
    const row = findGeneration(store, action.id)
    if (!row) return { state: 'failed', summary: 'Quorvane ended before anything was asked for. Ask again.' }
    return jobOf(row) ? TAKEN_ON : null
  },

  settled({ services: { store }, action, touch }, _payload, state) {
    const row = findGeneration(store, action.id)
    if (!row) return
    if (state === 'unconfirmed') return setProgress(store, action.id, 'uncertain', row.error)
    // `lookAt` writes the new progress before it calls `findAgain`, so a row that is still
    // `uncertain` at this point is being settled by an answer, not by news from fal.
    const isFoundersWord = row.state === 'uncertain'
    // A failure doesn't overwrite a row that has its job and isn't in doubt; the follower goes on
    // with that one.
    if (state === 'failed' && (isFoundersWord || !jobOf(row))) return setProgress(store, action.id, 'failed')
    if (!isFoundersWord) return
    setProgress(store, action.id, 'succeeded', ONLY_AT_FAL)
    tellConversation(store, touch, action, { what: 'Made', text: ONLY_AT_FAL, agent: 'goes on' })
  },
})

const ONLY_AT_FAL =
  'fal made this video, but Quorvane can’t fetch it. Download it from your fal request history. To keep it in Assets, press “Generate video” there and add it under References.'

/** Waits out a full disk: what it writes can't be learned a second time. */
async function writeOnceThereIsRoom({ store, fal }: Means, change: () => void) {
  for (;;)
    try {
      return store.write(change)
    } catch (cause) {
      // Only a storage fault is waited out; any other error leaves the loop at once.
      if (!isStorageFault(cause)) throw cause
      console.error('[creative] fal took a video on, which can’t be written yet:', cause)
      // `ref: false` keeps this wait from holding the process open.
      await pause(fal.askSeconds * 1000, null, { ref: false })
    }
}

async function inputOf(
  { store }: Means,
  access: FalAccess,
  workspaceId: string,
  request: MediaGenerationRequest,
) {
  const { images, videos } = referencesOf(store, workspaceId, request)
  // Lends one file after the other, so the addresses keep the order of the references; the first
  // image becomes the starting image.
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
