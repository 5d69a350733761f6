import type { LinkKind, MediaRecord, MissionLink } from '@quorvane/api-server'
import { reviewWords } from '@shared/studio/review-words.ts'
import { listOf, numberOf, recordOf, textOf } from './loose.ts'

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

function designJob({ ref, title, metadata }: MissionLink): InitiativeDesignJob {
  const given = recordOf(metadata)
  const result = recordOf(given.result)
  return {
    jobId: ref,
    title: title || 'Initiative design',
    status: DESIGN_STATUSES.find(status => status === given.status) ?? 'queued',
    summary: reviewWords(textOf(given.summary) ?? '') || null,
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

export type LinkedAsset = Pick<MediaRecord, 'id' | 'title' | 'mimeType'>

export const linkedAssets = (links: MissionLink[]): LinkedAsset[] =>
  links
    .filter(link => link.kind === 'media')
    .map(({ ref, title, metadata }) => ({
      id: ref,
      title: title || 'Untitled asset',
      mimeType: textOf(metadata.mimeType) ?? '',
    }))

/** Briefs that were written down in a discussion, by the message that each was made of. */
export const savedBriefs = (links: MissionLink[]) =>
  links
    .filter(link => link.kind === 'discussion_handoff')
    .map(({ ref, metadata }) => ({ id: ref, messageId: textOf(listOf(metadata.sourceMessageIds)[0]) }))

/** What the room calls a linked record. */
const SHOWN_AS: Record<LinkKind, string> = {
  sales_record: 'SALES',
  support_case: 'CASE',
  measurement: 'MEASUREMENT',
  discussion_note: 'DOCUMENT',
  plan_draft: 'DRAFT',
  plan: 'PLAN',
  discussion_handoff: 'artifact',
  workspace_setup_brief: 'artifact',
  workspace_setup_build: 'artifact',
  media: 'artifact',
  design_request: 'artifact',
  design: 'artifact',
  build: 'artifact',
  automation: 'artifact',
}

/** The room's kind of an artifact, by the first link that names it. */
export function artifactKind(link: MissionLink | undefined): string {
  if (!link) return 'artifact'
  const isAnalysis = link.kind === 'plan_draft' && recordOf(link.metadata).draftKind === 'analysis'
  return isAnalysis ? 'DOCUMENT' : SHOWN_AS[link.kind]
}
