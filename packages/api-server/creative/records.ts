import type {
  MediaGenerationModel,
  MediaGenerationQuote,
  MediaGenerationRequest,
} from '@quorvane/operating-contracts'
import type { ActionStatus } from '../decisions/records.ts'
import type { MediaRecord } from '../media/records.ts'

/** What became of a request at fal. */
export type JobProgress =
  'submitting' | 'queued' | 'running' | 'saving' | 'succeeded' | 'failed' | 'uncertain'

/** A paid video that was asked for. */
export interface CreativeGeneration {
  /** Of the action that the founder decides. */
  id: string
  actionHash: string
  createdAt: string
  request: MediaGenerationRequest
  quote: MediaGenerationQuote
  /** The decision's until fal is asked, then the job's. */
  state: ActionStatus | JobProgress
  error: string | null
  mediaId: string | null
  missionId: string | null
  /** Nobody knows whether fal made it: only the founder can settle that. */
  unconfirmedExecutionId: string | null
}

export interface CreativeLibrary {
  /** Whether fal is connected, so that videos can be generated. */
  connected: boolean
  models: MediaGenerationModel[]
  assets: MediaRecord[]
  generations: CreativeGeneration[]
}
