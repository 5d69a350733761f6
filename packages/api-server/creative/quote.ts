import {
  generationFault,
  type MediaGenerationQuote,
  type MediaGenerationRequest,
  REFERENCE_IMAGES,
  REFERENCE_VIDEOS,
  referenceFault,
} from '@quorvane/operating-contracts'
import { type StoredFile, storedFiles } from '../media/stored-files.ts'
import { Refusal } from '../refusal.ts'
import type { Store } from '../store/store.ts'
import { PRICED_AT, pricedModel, TOKENS_PER_SECOND } from './models.ts'

const refuse = (message: string): never => {
  throw new Refusal('BAD_REQUEST', message)
}

/** What a request would cost, rounded up. Refuses what the model couldn't make. */
export function quoteGeneration(
  store: Store,
  workspaceId: string,
  request: MediaGenerationRequest,
): MediaGenerationQuote {
  const model = pricedModel(request.model) ?? refuse('Choose a video model from the list.')
  const fault = generationFault(request, model)
  if (fault) refuse(fault)
  const tokens = TOKENS_PER_SECOND[request.resolution]
  if (!tokens || !model.resolutions.includes(request.resolution)) refuse('Choose a resolution from the list.')

  const { images, videos } = referencesOf(store, workspaceId, request)
  if (images.some(({ mimeType }) => !REFERENCE_IMAGES.includes(mimeType)))
    refuse('Use JPG, PNG or WebP images as references.')
  if (videos.some(({ mimeType }) => !REFERENCE_VIDEOS.includes(mimeType)))
    refuse('Use MP4 or MOV videos as references.')
  const unfit = referenceFault(
    [...images, ...videos].map(file => ({ type: file.mimeType, size: file.bytes })),
  )
  if (unfit) refuse(unfit)

  const lengths = videos.map(secondsOf)
  const input = lengths.reduce((all, seconds) => all + seconds, 0)
  const { shortest, longest, together } = model.clips
  if (lengths.some(seconds => seconds < shortest || seconds > longest) || input > together)
    refuse(`${model.label} takes reference videos of up to ${together} seconds together.`)

  const seconds = request.durationSeconds + input
  const price = model.dollarsPerThousandTokens * (videos.length ? model.withVideos : 1)
  return {
    // A tiny error of the floating point must not become a cent.
    estimatedCostCents: Math.ceil(((seconds * tokens!) / 1000) * price * 100 - 1e-6),
    basis: `${model.label} at ${request.resolution}, $${price.toFixed(4)} for 1,000 tokens. fal’s final charge may differ.`,
    pricedAt: PRICED_AT,
    ...(videos.length && { inputVideoDurationSeconds: input, billableDurationSeconds: seconds }),
  }
}

/** Only those that the mode makes use of. */
export const referencesOf = (
  store: Store,
  workspaceId: string,
  { mode, referenceMediaIds, referenceVideoMediaIds = [] }: MediaGenerationRequest,
) => ({
  images: storedFiles(store, workspaceId, mode === 'text-to-video' ? [] : referenceMediaIds),
  videos: storedFiles(store, workspaceId, mode === 'reference-to-video' ? referenceVideoMediaIds : []),
})

const secondsOf = ({ seconds, title }: StoredFile): number =>
  seconds ?? refuse(`The length of “${title}” is not known, so it can’t be a reference. Upload it again.`)
