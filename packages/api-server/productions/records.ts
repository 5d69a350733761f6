import type {
  CreativeAllowance,
  CreativeBrief,
  CreativeReview,
  MediaGenerationQuote,
  MediaGenerationRequest,
  VideoDocument,
} from '@quorvane/operating-contracts'
import type { ActionStatus } from '../decisions/records.ts'

export type CreativeRunState =
  | 'paused'
  | 'needs_attention'
  | 'planning'
  | 'generating'
  | 'rendering'
  | 'reviewing'
  | 'awaiting_approval'
  | 'ready'

/** A video that the run works on. */
export interface CreativeCandidate {
  /** Of its video project. */
  id: string
  /** Changes with every edit. */
  versionId: string
  document: VideoDocument
}

/** One rendered cut of a candidate. */
export interface CreativeRender {
  id: string
  projectId: string
  /** The version that was rendered; it is outdated once the candidate has another one. */
  projectVersionId: string
  status: 'queued' | 'running' | 'ready' | 'failed'
  mediaId: string | null
  /** Set once the cut was accepted. */
  reviewId: string | null
  /** The words that its agent wrote to go out with it. */
  postText: string | null
  error: string | null
}

/** A run on its way from a brief to a final cut. Money is in whole US cents. */
export interface CreativeRun {
  id: string
  revision: number
  state: CreativeRunState
  nextAction: string | null
  brief: CreativeBrief
  briefVersionId: string
  candidates: CreativeCandidate[]
  attempts: { projectId: string }[]
  findings: (CreativeReview & { id: string })[]
  renders: CreativeRender[]
  selectedRenderId: string | null
  costs: { accountedCents: number; reservedCents: number; actualCents: number | null }
  lastError: string | null
  pendingActions: {
    id: string
    hash: string
    request: MediaGenerationRequest
    quote: MediaGenerationQuote
  }[]
  pendingAllowances: { id: string; hash: string; allowance: CreativeAllowance }[]
  authorization: { id: string; status: ActionStatus; allowance: CreativeAllowance } | null
  authorizationActionId: string | null
  programId: string | null
  missionId: string | null
  /** Of the chosen cut. */
  postText: string | null
  /** How its agent ended its latest turn. */
  lastReply: string | null
  /** Videos of which nobody knows whether fal made them. */
  unconfirmed: { executionId: string; title: string; error: string | null }[]
}

export interface OpenCreativeRun extends CreativeRun {
  /** A model made the final cut or a scene of it, which some networks want to be told. */
  isGenerated: boolean
}

export type CreativeRunSummary = Pick<
  CreativeRun,
  'id' | 'state' | 'selectedRenderId' | 'programId' | 'missionId'
> & {
  title: string
  updatedAt: string
}
