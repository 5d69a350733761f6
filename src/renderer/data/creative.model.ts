import type { MediaRecord } from '@quorvane/api-server'
import {
  type GenerationMode,
  type MediaGenerationRequest,
  REFERENCE_IMAGES,
  REFERENCE_VIDEOS,
} from '@quorvane/operating-contracts'
import { safeFileName } from '../lib/save-file.ts'
import type { Tone } from '../lib/tone.ts'

const STATES: Record<string, { label: string; tone?: Tone }> = {
  Pending: { label: 'Needs approval', tone: 'amb' },
  Rejected: { label: 'Rejected' },
  Superseded: { label: 'Superseded' },
  Approved: { label: 'Approved' },
  submitting: { label: 'Submitting' },
  queued: { label: 'Queued' },
  running: { label: 'Generating' },
  saving: { label: 'Saving video' },
  succeeded: { label: 'Ready', tone: 'ok' },
  failed: { label: 'Failed', tone: 'crit' },
  Failed: { label: 'Failed', tone: 'crit' },
  uncertain: { label: 'Submission unconfirmed', tone: 'amb' },
}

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

export const referenceImage = ({ mimeType }: Pick<MediaRecord, 'mimeType'>) =>
  REFERENCE_IMAGES.includes(mimeType)
export const referenceVideo = ({ mimeType }: Pick<MediaRecord, 'mimeType'>) =>
  REFERENCE_VIDEOS.includes(mimeType)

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
