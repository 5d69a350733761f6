import type { InitiativeDesignJob } from '../../../data/initiative-links.model.ts'
import { useChangedSinceHandOff } from '../../design/embed.ts'
import { designApproval } from './design-jobs.ts'
import { useInRoom } from './in-room.ts'

/** How one design is approved, for whatever shows it. */
export function useDesignApproval(job: InitiativeDesignJob) {
  const { mission, actions, toComposer } = useInRoom()
  const exact = designApproval(job, mission.designJobs)
  const changedInStudio = useChangedSinceHandOff(job.jobId)
  return {
    changedInStudio,
    toComposer,
    canApprove: exact !== null,
    approving: actions.approvingDesign,
    approveError: job.status === 'review' ? actions.approveDesignError : null,
    // A failure shows as `approveError`.
    onApprove: () => void (exact && actions.approveDesign(exact).catch(() => {})),
  }
}
