// A video project as it is stored, edited, played and exported: scenes in order, each with its takes.
import { z } from 'zod'
import { ASPECT_RATIOS, type AspectRatio, MOST_SCENES, MOST_TAKES } from './limits.ts'

const media = z.string().meta({ record: ['media.id'] })

/**
 * A draft is saved with figures as they were typed; what can't be played is told before an export, not refused here.
 * Fields that this version doesn't know are kept.
 */
const videoScene = z.looseObject({
  /** Made up by whoever adds the scene. */
  id: z.string().min(1).max(200).meta({ record: [] }),
  title: z.string().max(200),
  /** What is to be seen. */
  prompt: z.string().max(10_000),
  /** Shown during the whole scene; empty for none. */
  caption: z.string().max(300),
  /** Asked of a newly made take. The scene is as long as its take and trims make it. */
  durationSeconds: z.number(),
  /** The takes. */
  mediaIds: z.array(media).max(MOST_TAKES),
  selectedMediaId: media.nullable(),
  trimStartSeconds: z.number(),
  /** Null for the end of the take. */
  trimEndSeconds: z.number().nullable(),
  /** Of the take's own sound, from 0 to 1. */
  volume: z.number(),
})
export type VideoScene = z.infer<typeof videoScene>

export const videoDocument = z.looseObject({
  version: z.literal(1),
  revision: z.int().min(0),
  title: z.string().max(160),
  aspectRatio: z.enum(ASPECT_RATIOS),
  brief: z.string().max(10_000),
  script: z.string().max(20_000),
  soundtrackMediaId: media.nullable(),
  soundtrackVolume: z.number(),
  scenes: z
    .array(videoScene)
    .max(MOST_SCENES)
    .refine(scenes => new Set(scenes.map(scene => scene.id)).size === scenes.length, {
      message: 'Every scene must have a unique identity.',
    }),
})
export type VideoDocument = z.infer<typeof videoDocument>

export const newVideoScene = (id: string, position: number): VideoScene => ({
  id,
  title: `Scene ${position}`,
  prompt: '',
  caption: '',
  durationSeconds: 5,
  mediaIds: [],
  selectedMediaId: null,
  trimStartSeconds: 0,
  trimEndSeconds: null,
  volume: 1,
})

export const newVideoDocument = (title: string, aspectRatio: AspectRatio): VideoDocument => ({
  version: 1,
  revision: 1,
  title,
  aspectRatio,
  brief: '',
  script: '',
  soundtrackMediaId: null,
  soundtrackVolume: 1,
  scenes: [],
})
