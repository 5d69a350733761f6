import type { ActionRecord, ActionType, DesignReviewRow, JsonObject, Risk } from '@quorvane/api-server'
import {
  actionEffect,
  money,
  type OperationAction,
  operationActionSchema,
  publishPostAction,
} from '@quorvane/operating-contracts'
import type { z } from 'zod'
import { counted } from '../lib/counted.ts'
import { actionTitle } from './action-title.ts'
import { listOf, numberOf, recordOf, textOf, wordsOf } from './loose.ts'
import { age, isoTime } from './times.ts'

export type RiskLabel = 'HIGH' | 'MED' | 'LOW'

export const RISK_LABEL: ReadonlyMap<string, RiskLabel> = new Map([
  ['Spend', 'HIGH'],
  ['Critical', 'HIGH'],
  ['Authorize', 'MED'],
  ['Write', 'MED'],
  ['Draft', 'LOW'],
  ['Read', 'LOW'],
])

export interface PlanEntry {
  artifactId: string
  versionId: string
  contentHash: string
  title: string
  role: 'canonical' | 'subplan'
  parentArtifactId: string | null
  lane: string | null
  briefStamp: string
  content: string
}

export interface PlanBundle {
  initiativeTitle: string
  briefStamp: string
  contract: unknown
  plans: PlanEntry[]
}

export interface PlanChange {
  summary: string
  initiativeTitle: string
  edits: unknown[]
  /** Task titles by id. */
  titles: JsonObject
}

export interface BuildProposal {
  workItemId: string
  description: string
  outcome: string
  acceptanceCriteria: string
  workingDirectory: string | null
}

export interface RuleChange {
  slug: string
  title: string
  scope: string
  archive: boolean
  reason: string
  sources: unknown[]
  before: string
  after: string
}

export interface QueueItem {
  id: string
  type: ActionType
  actionHash: string
  payload: ActionRecord['payload']
  kind: 'permission' | 'proposal'
  risk: Risk
  title: string
  detail: string
  /** What an approval does, in one plain sentence. */
  effect: string | null
  missionId: string | null
  missionTitle: string | null
  /** An age such as "4h". */
  requestedAt: string
  riskLabel: RiskLabel
  blockedBy: string | null
  /** Why it didn't happen although the founder approved it. */
  failure: string | null
  operation?: OperationAction
  operationActionHash?: string
  operationExecutionEnabled?: boolean
  reviewPath?: string
  planBundle?: PlanBundle
  planChange?: PlanChange
  buildProposal?: BuildProposal
  ruleChange?: RuleChange
  post?: PostProposal
}

const BLOCKED = 'Business operation execution is paused or this proposal is unavailable.'
/** What a post to approve says, and where. */
export type PostProposal = z.output<typeof publishPostAction.payload>

/** An approval must name what it covers. */
export const UNIDENTIFIED = 'This proposal doesn’t say what exactly it covers, so it can’t be approved.'

function detailOf(type: ActionType, payload: JsonObject): string {
  switch (type) {
    case 'generate_media': {
      const cents = numberOf(recordOf(payload.quote).estimatedCostCents)
      const cost = cents === null ? 'the' : money(cents, 'USD')
      return `Review prompt, references and ${cost} estimated fal charge.`
    }
    case 'change_initiative_plan':
      return `${counted(listOf(payload.edits).length, 'task change')} · ${textOf(payload.summary) ?? ''}`
    case 'approve_initiative_plan': {
      const plans = listOf(payload.plans)
      return [
        plans.length > 0 ? '1 canonical plan' : 'No canonical plan',
        counted(plans.filter(plan => recordOf(plan).role === 'subplan').length, 'child sub-plan'),
        counted(listOf(payload.trees).length, 'task tree'),
        wordsOf(payload.briefStamp) ?? 'unstamped',
      ].join(' · ')
    }
    case 'start_build':
      return ''
    default:
      return wordsOf(payload.reason) ?? textOf(recordOf(payload.actionPreview).summary) ?? ''
  }
}

function reviewPath(id: string, payload: JsonObject): string {
  const { studioProjectId, studioSceneId } = recordOf(payload.request)
  const project = wordsOf(studioProjectId)
  const scene = wordsOf(studioSceneId)
  if (!project || !scene) return `/assets?generation=${id}`
  const [inPath, inQuery, generation] = [project, scene, id].map(encodeURIComponent)
  return `/video/${inPath}?scene=${inQuery}&generation=${generation}`
}

/** Task trees stand under the canonical plan as sub-plans of their own. */
export function planBundleOf(payload: JsonObject): PlanBundle | undefined {
  const initiativeTitle = wordsOf(payload.initiativeTitle)
  const briefStamp = wordsOf(payload.briefStamp)
  if (!initiativeTitle || !briefStamp || !payload.contract || !Array.isArray(payload.plans)) return undefined
  const plans = payload.plans.map(recordOf) as unknown as PlanEntry[]
  const trees = listOf(payload.trees).map(recordOf)
  const parentArtifactId = plans.find(plan => plan.role === 'canonical')?.artifactId ?? null
  return {
    initiativeTitle,
    briefStamp,
    contract: payload.contract,
    plans: [
      ...plans,
      ...trees.map(
        (tree, index): PlanEntry => ({
          artifactId: textOf(tree.rootId) ?? '',
          versionId: '',
          contentHash: '',
          title: textOf(tree.title) ?? '',
          role: 'subplan',
          parentArtifactId,
          lane: trees.length > 1 ? `tasks ${index + 1}` : 'tasks',
          briefStamp,
          content: textOf(tree.content) ?? '',
        }),
      ),
    ],
  }
}

const planChange = (payload: JsonObject, missionTitle: string | null): PlanChange | undefined =>
  payload.edits
    ? {
        summary: textOf(payload.summary) ?? '',
        initiativeTitle: wordsOf(payload.initiativeTitle) ?? missionTitle ?? '',
        edits: listOf(payload.edits),
        titles: recordOf(payload.titles),
      }
    : undefined

function buildProposal(payload: JsonObject): BuildProposal | undefined {
  const workItemId = wordsOf(payload.workItemId)
  if (!workItemId) return undefined
  return {
    workItemId,
    description: textOf(payload.description) ?? '',
    outcome: textOf(payload.outcome) ?? '',
    acceptanceCriteria: textOf(payload.acceptanceCriteria) ?? '',
    workingDirectory: wordsOf(payload.workingDirectory),
  }
}

function ruleChange(payload: JsonObject): RuleChange | undefined {
  const slug = wordsOf(payload.slug)
  const title = wordsOf(payload.title)
  if (!slug || !title) return undefined
  return {
    slug,
    title,
    scope: textOf(payload.scope) ?? 'workspace',
    archive: payload.archive === true,
    reason: textOf(payload.reason) ?? '',
    sources: listOf(payload.sources),
    before: textOf(payload.before) ?? '',
    after: textOf(payload.after) ?? '',
  }
}

/** What only one type of action carries to its card. */
function ownParts(row: ActionRecord, payload: JsonObject): Partial<QueueItem> {
  switch (row.type) {
    case 'execute_workspace_mcp': {
      const { success, data } = operationActionSchema.safeParse(payload)
      return {
        blockedBy: success && row.executionEnabled ? null : BLOCKED,
        ...(success && {
          operation: data,
          operationActionHash: row.actionHash,
          operationExecutionEnabled: row.executionEnabled,
        }),
      }
    }
    case 'generate_media':
      return { reviewPath: reviewPath(row.id, payload) }
    case 'approve_initiative_plan':
      return { planBundle: planBundleOf(payload) }
    case 'change_initiative_plan':
      return { planChange: planChange(payload, row.missionTitle) }
    case 'start_build':
      return { buildProposal: buildProposal(payload) }
    case 'update_operating_document':
      return { ruleChange: ruleChange(payload) }
    case 'publish_social_post':
      return { post: publishPostAction.payload.safeParse(payload).data }
    default:
      return {}
  }
}

export function mapQueueItem(row: ActionRecord): QueueItem {
  const payload = row.payload ?? {}
  return {
    id: row.id,
    type: row.type,
    actionHash: row.actionHash ?? '',
    payload: row.payload,
    kind: row.risk === 'Authorize' ? 'permission' : 'proposal',
    risk: row.risk,
    title: actionTitle(row.type, payload, row.missionTitle),
    detail: detailOf(row.type, payload),
    effect: actionEffect(row.type, payload),
    missionId: row.missionId,
    missionTitle: row.missionTitle,
    requestedAt: age(row.createdAt),
    riskLabel: RISK_LABEL.get(row.risk) ?? 'HIGH',
    blockedBy: row.actionHash ? null : UNIDENTIFIED,
    failure: row.failure,
    ...ownParts(row, payload),
  }
}

export type QueueDesign = Omit<DesignReviewRow, 'kind'>

export const mapQueueDesign = ({ kind: _, ...design }: DesignReviewRow): QueueDesign => ({
  ...design,
  createdAt: isoTime(design.createdAt),
})
