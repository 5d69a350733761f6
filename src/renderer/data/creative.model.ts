import type { MediaRecord } from '@quorvane/api-server'
import type { GenerationMode, MediaGenerationRequest } from '@quorvane/operating-contracts'
import { safeFileName } from '../lib/save-file.ts'
import type { Tone } from '../lib/tone.ts'

const STATES: Record<string, { label: string; active?: true; tone?: Tone }> = {
  Pending: { label: 'Needs approval', tone: 'amb' },
  Rejected: { label: 'Rejected' },
  Superseded: { label: 'Superseded' },
  Approved: { label: 'Approved', active: true },
  submitting: { label: 'Submitting', active: true },
  queued: { label: 'Queued', active: true },
  running: { label: 'Generating', active: true },
  saving: { label: 'Saving video', active: true },
  succeeded: { label: 'Ready', tone: 'ok' },
  failed: { label: 'Failed', tone: 'crit' },
  Failed: { label: 'Failed', tone: 'crit' },
  uncertain: { label: 'Submission unconfirmed' },
}

export const creativeGenerationActive = (state: string) => STATES[state]?.active ?? false

/** A state that this version doesn't know reads as it is called. */
export const generationLabel = (state: string) => STATES[state]?.label ?? state
export const generationTone = (state: string): Tone => STATES[state]?.tone ?? 'mut'

export const modeLabels: Record<GenerationMode, string> = {
  'text-to-video': 'Text to video',
  'image-to-video': 'Image to video',
  'reference-to-video': 'Reference to video',
}

export const NEW_GENERATION: MediaGenerationRequest = {
  title: '',
  prompt: '',
  model: 'seedance-2.5',
  mode: 'text-to-video',
  durationSeconds: 10,
  resolution: '720p',
  aspectRatio: '9:16',
  generateAudio: true,
  referenceMediaIds: [],
}

const IMAGES = ['image/jpeg', 'image/png', 'image/webp']
const VIDEOS = ['video/mp4', 'video/quicktime']
export const TAKEN_REFERENCES = [...IMAGES, ...VIDEOS]
export const referenceImage = ({ mimeType }: Pick<MediaRecord, 'mimeType'>) => IMAGES.includes(mimeType)
export const referenceVideo = ({ mimeType }: Pick<MediaRecord, 'mimeType'>) => VIDEOS.includes(mimeType)

export const WRONG_TYPE = 'Choose JPG, PNG, WebP, MP4, or MOV references.'
const TOO_LARGE = 'Use images up to 8 MB each and 36 MB combined, and videos up to 50 MB combined.'
const MB = 1024 ** 2

/** Why files can't be references; null when all of them can. Nothing is sent before this is known. */
export function referenceFault(files: readonly Pick<File, 'type' | 'size'>[]): string | null {
  if (files.some(({ type }) => !TAKEN_REFERENCES.includes(type))) return WRONG_TYPE
  const sizes = (types: string[]) => files.filter(({ type }) => types.includes(type)).map(({ size }) => size)
  const sum = (numbers: number[]) => numbers.reduce((all, one) => all + one, 0)
  const images = sizes(IMAGES)
  const isTooLarge =
    images.some(size => size > 8 * MB) || sum(images) > 36 * MB || sum(sizes(VIDEOS)) > 50 * MB
  return isTooLarge ? TOO_LARGE : null
}

const EXTENSIONS: Record<string, string> = {
  'video/mp4': 'mp4',
  'video/quicktime': 'mov',
  'image/jpeg': 'jpg',
  'image/png': 'png',
  'image/webp': 'webp',
}

/** The name of a downloaded file, without what a file system can't take. */
export function savedName({ title, mimeType }: Pick<MediaRecord, 'title' | 'mimeType'>): string {
  const name = safeFileName(title)
  const extension = EXTENSIONS[mimeType]
  return !extension || name.toLowerCase().endsWith(`.${extension}`) ? name : `${name}.${extension}`
}
