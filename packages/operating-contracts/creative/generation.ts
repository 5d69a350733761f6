// A video that a paid model is asked for: what may be asked, and in which words a wrong request is refused.
import { z } from 'zod'
import { ASPECT_RATIOS } from '../video/limits.ts'

export const GENERATION_MODES = ['text-to-video', 'image-to-video', 'reference-to-video'] as const
export type GenerationMode = (typeof GENERATION_MODES)[number]

const media = z.string().meta({ record: ['media.id'] })

/** Bounds that keep a record small; whether it can be made is said by `generationFault`. */
export const mediaGenerationRequest = z.object({
  title: z.string().max(160),
  /** Names its references as @Image1 and @Video1. */
  prompt: z.string().max(10_000),
  model: z.string().max(100),
  mode: z.enum(GENERATION_MODES),
  durationSeconds: z.number(),
  resolution: z.string().max(20),
  aspectRatio: z.enum(ASPECT_RATIOS),
  generateAudio: z.boolean(),
  referenceMediaIds: z.array(media).max(30),
  referenceVideoMediaIds: z.array(media).max(30).optional(),
  campaignLabel: z.string().max(160).optional(),
  missionId: z
    .string()
    .meta({ record: ['conversations.id'] })
    .optional(),
  /** The video that this one varies. */
  parentMediaId: media.optional(),
  /** The scene that it is to be a take of. */
  studioProjectId: z
    .string()
    .meta({ record: ['video_projects.id'] })
    .optional(),
  studioSceneId: z.string().max(200).meta({ record: [] }).optional(),
})
export type MediaGenerationRequest = z.infer<typeof mediaGenerationRequest>

export interface MediaGenerationModel {
  id: string
  label: string
  modes: GenerationMode[]
  maxDurationSeconds: number
  resolutions: string[]
}

export const mediaGenerationQuote = z.object({
  estimatedCostCents: z.int().min(0),
  /** How it was worked out. */
  basis: z.string(),
  pricedAt: z.string(),
  inputVideoDurationSeconds: z.number().optional(),
  billableDurationSeconds: z.number().optional(),
})
export type MediaGenerationQuote = z.infer<typeof mediaGenerationQuote>

export const SHORTEST_GENERATION_SECONDS = 4
/** Where the model isn't known. */
const LONGEST_GENERATION_SECONDS = 30

export const longestGeneration = (model: MediaGenerationModel | undefined) =>
  model?.maxDurationSeconds ?? LONGEST_GENERATION_SECONDS

/** How many references a request can name. */
export const referenceLimits = ({ mode, model }: Pick<MediaGenerationRequest, 'mode' | 'model'>) => ({
  images: mode === 'image-to-video' ? 1 : 9,
  videos: mode === 'image-to-video' ? 0 : model === 'seedance-2.5' ? 10 : 3,
})

export function tooManyReferences(request: Pick<MediaGenerationRequest, 'mode' | 'model'>) {
  const { images } = referenceLimits(request)
  const { videos } = referenceLimits({ ...request, mode: 'reference-to-video' })
  return `Choose up to ${images} images and ${videos} videos.`
}

/** Why a request can't be made as it is; null when it can. */
export function generationFault(
  request: MediaGenerationRequest,
  model: MediaGenerationModel | undefined,
): string | null {
  const { title, prompt, mode, durationSeconds } = request
  const longest = longestGeneration(model)
  const images = request.referenceMediaIds.length
  const videos = request.referenceVideoMediaIds?.length ?? 0
  if (!title.trim() || !prompt.trim()) return 'Add a title and a prompt.'
  if (
    !Number.isInteger(durationSeconds) ||
    durationSeconds < SHORTEST_GENERATION_SECONDS ||
    durationSeconds > longest
  )
    return `Choose a duration from ${SHORTEST_GENERATION_SECONDS} to ${longest} seconds.`
  if (mode === 'image-to-video' && (images !== 1 || videos)) return 'Choose one starting image.'
  if (mode === 'reference-to-video' && !images && !videos)
    return 'Choose at least one image or video reference.'
  const most = referenceLimits(request)
  return images > most.images || videos > most.videos ? tooManyReferences(request) : null
}
