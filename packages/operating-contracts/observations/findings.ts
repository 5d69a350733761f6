/** How a measure, or the question as a whole, stands. Agents choose among these; `measurement_failed` is ours. */
export const FINDING_STATES = [
  'on_track',
  'improving',
  'needs_attention',
  'worsening',
  'mixed',
  'too_early',
  'insufficient_evidence',
] as const
export type FindingState = (typeof FINDING_STATES)[number] | 'measurement_failed' | (string & {})

export type CriterionStatus = 'met' | 'not_met' | 'unresolved'
