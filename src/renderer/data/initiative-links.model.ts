import type { MissionLink } from '@quorvane/api-server'
import { numberOf, recordOf, textOf } from './loose.ts'

const DESIGN_STATUSES = ['queued', 'running', 'review', 'approved', 'failed'] as const
export type DesignStatus = (typeof DESIGN_STATUSES)[number]

export interface InitiativeDesignJob {
  jobId: string
  title: string
  status: DesignStatus
  summary: string | null
  projectId: string | null
  checkpoint: number | null
  artifactId: string | null
  versionId: string | null
  contentHash: string | null
}

/** A design that nobody reviewed names the step that was left out. */
export const reviewWords = (summary: string | null) =>
  summary && /^Visual review unavailable at \w+\.$/.test(summary)
    ? 'The designer did not review these screens itself.'
    : summary

function designJob({ ref, title, metadata }: MissionLink): InitiativeDesignJob {
  const given = recordOf(metadata)
  const result = recordOf(given.result)
  return {
    jobId: ref,
    title: title || 'Initiative design',
    status: DESIGN_STATUSES.find(status => status === given.status) ?? 'queued',
    summary: reviewWords(textOf(given.summary)),
    projectId: textOf(result.projectId) ?? textOf(given.projectId),
    checkpoint: numberOf(result.checkpoint),
    artifactId: textOf(result.artifactId),
    versionId: textOf(result.versionId),
    contentHash: textOf(result.contentHash),
  }
}

/** In the links' order, newest first: the first job of a studio project is its current one. */
export const initiativeDesignJobs = (links: MissionLink[]): InitiativeDesignJob[] =>
  links.filter(link => link.kind === 'design_request').map(designJob)

/** The room's kind of an artifact, by the first link that names it. */
export function artifactKind(link: MissionLink | undefined): string {
  switch (link?.kind) {
    case 'sales_record':
      return 'SALES'
    case 'measurement':
      return 'MEASUREMENT'
    case 'discussion_note':
      return 'DOCUMENT'
    case 'plan_draft':
      return recordOf(link.metadata).draftKind === 'analysis' ? 'DOCUMENT' : 'DRAFT'
    case 'plan':
      return 'PLAN'
    default:
      return 'artifact'
  }
}
