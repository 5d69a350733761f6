import type {
  MediaGenerationModel,
  MediaGenerationQuote,
  MediaGenerationRequest,
} from '@quorvane/operating-contracts'
import type { MediaRecord } from '../media/records.ts'

/** A paid video that was asked for. */
export interface CreativeGeneration {
  /** Of the action that the founder decides. */
  id: string
  actionHash: string
  createdAt: string
  request: MediaGenerationRequest
  quote: MediaGenerationQuote
  /** The decision's until it is approved, then the job's. */
  state: string
  error: string | null
  mediaId: string | null
  missionId: string | null
}

export interface CreativeLibrary {
  /** Whether fal is connected, so that videos can be generated. */
  connected: boolean
  models: MediaGenerationModel[]
  assets: MediaRecord[]
  generations: CreativeGeneration[]
}
