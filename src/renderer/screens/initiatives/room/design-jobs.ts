// What may be done with a design result, and where it belongs.
import type { InitiativeDesignJob } from '../../../data/initiative-links.model.ts'

/**
 * The newest job of each studio project, without designs that waited for a review when a newer one was asked for: they
 * can't be approved any more. The given list is newest first.
 */
export function latestDesignJobs(jobs: readonly InitiativeDesignJob[]): InitiativeDesignJob[] {
  const seen = new Set<string>()
  return jobs.filter(job => {
    const project = job.projectId ? `project ${job.projectId}` : `job ${job.jobId}`
    if (seen.has(project)) return false
    seen.add(project)
    return job.status !== 'review' || job === jobs[0]
  })
}

export interface ExactDesign {
  jobId: string
  artifactId: string
  versionId: string
  contentHash: string
}

/** What approving a job covers; null unless it is the initiative's newest design and waits for review. */
export function designApproval(
  { jobId, status, artifactId, versionId, contentHash }: InitiativeDesignJob,
  jobs: readonly InitiativeDesignJob[],
): ExactDesign | null {
  if (status !== 'review' || jobs[0]?.jobId !== jobId) return null
  return artifactId && versionId && contentHash ? { jobId, artifactId, versionId, contentHash } : null
}

export type DesignPanel = 'Needs attention' | 'Status' | 'Artifacts'

export function designDrawer(
  { jobId, status }: InitiativeDesignJob,
  jobs: readonly InitiativeDesignJob[],
): DesignPanel {
  if (status === 'approved' || !latestDesignJobs(jobs).some(job => job.jobId === jobId)) return 'Artifacts'
  // What the initiative has in hand since then came instead.
  const newer = jobs.slice(
    0,
    jobs.findIndex(job => job.jobId === jobId),
  )
  if (status === 'failed' && newer.some(job => job.status === 'review' || job.status === 'approved'))
    return 'Artifacts'
  return status === 'queued' || status === 'running' ? 'Status' : 'Needs attention'
}
