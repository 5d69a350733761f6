// What the form for a new initiative begins with, by where the founder came from.
import type { InsightSnapshot } from '@quorvane/api-server'

export interface Origin {
  handoffId: string | null
  snapshotId: string | null
  intent: string | null
  metric: string | null
  caseId: string | null
  caseTitle: string | null
}

/**
 * `get` gives null for an absent parameter and '' for an empty one; the checks on the ids and the
 * title below treat both as missing.
 */
export const originOf = (query: URLSearchParams): Origin => ({
  handoffId: query.get('discussionHandoffId'),
  snapshotId: query.get('measurement'),
  intent: query.get('intent'),
  metric: query.get('metric'),
  caseId: query.get('caseId'),
  caseTitle: query.get('objective'),
})

interface Sources {
  brief: { content: string; sourceVersionId: string } | null
  snapshot: Pick<InsightSnapshot, 'definitions'> | null
}

const EXPERIMENT =
  'Use the attached measurements as the baseline. Propose a hypothesis, target, guardrails, and a comparable measurement window.'
const INVESTIGATION =
  'Check data quality, look for patterns and plausible causes, and recommend the next useful action. Keep uncertainty visible.'

/**
 * The first source that is there wins: brief, then case, then snapshot, else ''. A snapshot that
 * labels the chosen metric Signups, with intent 'experiment', gives "Plan an experiment to improve
 * Signups." and the fixed instructions.
 */
export function prefilledObjective(origin: Origin, { brief, snapshot }: Sources): string {
  if (brief) return brief.content
  if (origin.caseId && origin.caseTitle) return `Resolve the customer case: ${origin.caseTitle}`
  if (!snapshot) return ''
  const metric =
    snapshot.definitions.find(({ id }) => id === origin.metric)?.label ?? 'these business measurements'
  // Other intents, null included, become an investigation.
  return origin.intent === 'experiment'
    ? `Plan an experiment to improve ${metric}. ${EXPERIMENT}`
    : `Investigate ${metric}. ${INVESTIGATION}`
}

/** Each origin keeps its unsent words apart from all others. */
export function draftSlot(origin: Origin, { brief }: Sources): string {
  const { handoffId, snapshotId, intent, metric, caseId } = origin
  // The version is part of the key, so a revised brief gets a slot of its own. Until the brief is
  // there, null takes its place.
  if (handoffId) return JSON.stringify([handoffId, brief?.sourceVersionId ?? null])
  if (snapshotId) return JSON.stringify([snapshotId, intent, metric])
  // For caseId 'c7' the slot is '["case","c7"]'.
  return caseId ? JSON.stringify(['case', caseId]) : 'new'
}
