// Where each scene stands in the assembled cut. Every refusal is the sentence that the founder reads.
import {
  ASPECT_RATIOS,
  MOST_SCENES,
  MOST_TAKES,
  type VideoDocument,
  type VideoScene,
} from '@quorvane/operating-contracts'

export const VIDEO_EXPORT_LIMITS = { scenes: MOST_SCENES, seconds: 300, mediaBytes: 512 * 1024 ** 2 }

const SHORTEST = 0.1
/** For sums of tenths. */
const ROUNDING = 1e-8
/** Containers and decoders differ in the last frame's end. */
const TRIM_TOLERANCE = 0.001

const isWithin = (value: number, most: number) => Number.isFinite(value) && value >= 0 && value <= most

/** In messages a scene without a title goes by its number. */
const named = (scenes: VideoScene[]) =>
  scenes.map((scene, index) => (scene.title.trim() ? scene : { ...scene, title: `scene ${index + 1}` }))

/** Refuses what can't be exported, as far as the document alone can tell. */
export function validateVideoDocument(document: VideoDocument) {
  const scenes = named(document.scenes)
  if (document.version !== 1) throw new Error('Unsupported video project version.')
  if (!ASPECT_RATIOS.includes(document.aspectRatio)) throw new Error('Unsupported video aspect ratio.')
  if (!scenes.length || scenes.length > VIDEO_EXPORT_LIMITS.scenes)
    throw new Error('Choose between 1 and 40 scenes to export.')
  if (!isWithin(document.soundtrackVolume, 1)) throw new Error('Soundtrack volume must be between 0 and 1.')
  const seen = new Set<string>()
  for (const scene of scenes) {
    if (seen.has(scene.id)) throw new Error('Every scene must have a unique identity.')
    seen.add(scene.id)
    validateScene(scene)
  }
}

function validateScene(scene: VideoScene) {
  const { title, mediaIds, selectedMediaId, trimEndSeconds } = scene
  if (!selectedMediaId || !mediaIds.includes(selectedMediaId))
    throw new Error(`Select a take for ${title} before exporting.`)
  if (mediaIds.length > MOST_TAKES) throw new Error('A scene may have at most 30 takes.')
  if (!isWithin(scene.volume, 1)) throw new Error(`Invalid audio volume for ${title}.`)
  if (!isWithin(scene.trimStartSeconds, VIDEO_EXPORT_LIMITS.seconds))
    throw new Error(`Invalid trim start for ${title}.`)
  if (trimEndSeconds !== null && !isWithin(trimEndSeconds, Number.MAX_VALUE))
    throw new Error(`Invalid trim end for ${title}.`)
}

export interface TimelineScene {
  scene: VideoScene
  mediaId: string
  /** Seconds within the take. */
  trimStart: number
  trimEnd: number
  /** Seconds within the cut. */
  start: number
  end: number
}

export interface VideoTimeline {
  scenes: TimelineScene[]
  duration: number
}

/** Seconds of each file, by its id. */
export type MediaDurations = ReadonlyMap<string, number>

/** Without durations every scene needs a trim end of its own. */
export function resolveVideoTimeline(document: VideoDocument, durations?: MediaDurations): VideoTimeline {
  validateVideoDocument(document)
  let start = 0
  const scenes = named(document.scenes).map((scene): TimelineScene => {
    const placed = { ...trimOf(scene, durations), start }
    const end = start + placed.trimEnd - placed.trimStart
    if (end > VIDEO_EXPORT_LIMITS.seconds + ROUNDING)
      throw new Error('The assembled video exceeds 300 seconds (five minutes).')
    start = end
    return { scene, ...placed, end }
  })
  return { scenes, duration: start }
}

function trimOf(scene: VideoScene, durations?: MediaDurations) {
  const { title, trimStartSeconds: trimStart } = scene
  const mediaId = scene.selectedMediaId!
  const duration = durations?.get(mediaId)
  if (durations && !(duration && Number.isFinite(duration) && duration > 0))
    throw new Error(`Missing or unreadable media duration for ${title}.`)
  const trimEnd = scene.trimEndSeconds ?? duration
  if (trimEnd === undefined) throw new Error(`Load media duration or set a trim end for ${title}.`)
  if (duration !== undefined && trimEnd > duration + TRIM_TOLERANCE)
    throw new Error(`Trim end exceeds the actual media duration for ${title}.`)
  const length = trimEnd - trimStart
  if (length < SHORTEST - ROUNDING || length > VIDEO_EXPORT_LIMITS.seconds)
    throw new Error(`Trim ${title} to between 0.1 and 300 seconds.`)
  return { mediaId, trimStart, trimEnd }
}
