import type { AspectRatio, VideoDocument } from '@quorvane/operating-contracts'
import type { CreativeGeneration } from '../creative/records.ts'
import type { MediaRecord } from '../media/records.ts'

export interface VideoProjectSummary {
  id: string
  title: string
  sceneCount: number
  aspectRatio: AspectRatio
  updatedAt: string
}

export interface VideoProject {
  id: string
  document: VideoDocument
  updatedAt: string
  /** Every video and recording of the workspace, the newest first: what scenes can be made of. */
  assets: MediaRecord[]
  /** Paid videos that were asked for as its takes. */
  generations: CreativeGeneration[]
}
