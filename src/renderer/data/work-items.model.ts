// Product work and conversation goals are the same records: a goal is a work item that carries a `goal`.
import type { WorkItem } from '@quorvane/api-server'
import type { WorkDocument } from '@quorvane/operating-contracts'
import { humanize } from '../lib/display-case.ts'
import type { Tone } from '../lib/tone.ts'

export type GoalRecord = NonNullable<WorkDocument['goal']>
export type WorkEvidence = WorkDocument['evidence'][number]
export type WorkStatus = WorkDocument['status']

export const workLabel = humanize

const TONES: Partial<Record<WorkStatus, Tone>> = {
  done: 'ok',
  blocked: 'crit',
  in_progress: 'mut',
  in_review: 'amb',
  cancelled: 'dim',
}
export const workStatusTone = (status: WorkStatus) => TONES[status]

/** Framed by an agent, and not yet kept or dropped by the founder. */
export const isProposedGoal = (goal: GoalRecord | undefined) =>
  goal?.proposedBy === 'agent' && goal.kept === false

/** Which conversations a piece of evidence may point to. */
export interface SessionDestinations {
  buildIds: ReadonlySet<string>
  missionIds: ReadonlySet<string>
}

/** A link needs words, also where its case had no subject or an agent gave none. */
export const evidenceLabel = ({ kind, label, ref }: WorkEvidence) =>
  label.trim() || (kind === 'case' ? 'Customer case' : ref)

/** Where evidence leads: a route begins with "/", anything else opens outside. Null for what is no safe link. */
export function safeEvidenceHref(
  { kind, ref }: Pick<WorkEvidence, 'kind' | 'ref'>,
  { buildIds, missionIds }: SessionDestinations,
): string | null {
  const segment = encodeURIComponent(ref)
  if (kind === 'artifact') return `/artifacts/${segment}`
  if (kind === 'case') return `/operations?case=${segment}`
  if (kind === 'session') {
    if (buildIds.has(ref)) return `/build/${segment}`
    return missionIds.has(ref) ? `/initiatives/${segment}` : null
  }
  const url = URL.canParse(ref) ? new URL(ref) : null
  const isWeb = url?.protocol === 'https:' || url?.protocol === 'http:'
  return url && isWeb && !url.username && !url.password ? url.href : null
}

/** The titles of what must be done before a task can go on, in the order in which it names them. */
export function workBlockers(task: WorkItem, records: readonly WorkItem[]): string[] {
  const { dependencyIds } = task.document
  if (!dependencyIds.length) return []
  const needed = new Map(records.filter(({ id }) => dependencyIds.includes(id)).map(item => [item.id, item]))
  return dependencyIds.flatMap(id => {
    const { title, status } = needed.get(id)?.document ?? { status: 'done' }
    return status === 'done' ? [] : [title || 'Untitled dependency']
  })
}
