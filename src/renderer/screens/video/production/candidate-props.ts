import type { CreativeCandidate, CreativeRun } from '@quorvane/api-server'
import type { VideoDocument } from '@quorvane/operating-contracts'

export interface CandidateCardProps {
  run: CreativeRun
  candidate: CreativeCandidate
  isRevised: boolean
  busy: boolean
  saving: boolean
  onRevise(isOpen: boolean): void
  /** Says whether it was saved. */
  onSave(document: VideoDocument): Promise<boolean>
  onSelect(renderId: string): void
}
