import type { CreativeCandidate, CreativeRun } from '@quorvane/api-server'
import type { VideoDocument } from '@quorvane/operating-contracts'

/** One thing of one candidate that is being changed. */
export interface Revision {
  candidateId: string
  field: 'hook' | 'caption' | 'music'
}

export interface CandidateCardProps {
  run: CreativeRun
  candidate: CreativeCandidate
  /** Of this candidate; null while none is open. */
  revision: Revision | null
  busy: boolean
  saving: boolean
  /** Takes the place of one that is open elsewhere; null gives it up. */
  onRevise(revision: Revision | null): void
  onSave(document: VideoDocument, onSaved: () => void): void
  onSelect(renderId: string): void
}
