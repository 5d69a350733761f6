// Reviews that the loop writes itself, where the author gave none.
import type { VisualReview } from '../../author/index.ts'

const unreviewed = (summary: string): VisualReview => ({
  status: 'review_unavailable',
  summary,
  findings: [],
})

export const FOUNDER_REVIEWS = unreviewed('No author review: the founder reviews this turn on the canvas.')

export const reviewUnavailable = (
  stage: 'not_started' | 'questions' | 'cancelled' | 'native_author_self_review',
): VisualReview => unreviewed(`Visual review unavailable at ${stage}.`)

export const MOST_DIAGNOSTICS_TOLD = 8
const LONGEST_EVIDENCE = 600

export const reviewNeedsChanges = (summary: string, diagnostics: readonly string[]): VisualReview => ({
  status: 'needs_changes',
  summary,
  findings: diagnostics.slice(0, MOST_DIAGNOSTICS_TOLD).map(diagnostic => ({
    severity: 'blocking',
    dimension: 'accessibility_runtime',
    screenId: null,
    evidence: diagnostic.slice(0, LONGEST_EVIDENCE),
    repair:
      'Repair the existing workspace so every discovered screen renders without runtime or asset errors.',
  })),
})
