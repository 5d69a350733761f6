import { z } from 'zod'
import { toolSchema } from './tool-schema.ts'

const text = (longest: number) => z.string().trim().min(1).max(longest)
/** null stands for the whole set. */
const screenId = z.string().min(1).max(100).nullable()

const REVIEW_DIMENSIONS = [
  'brief_fidelity',
  'product_specificity',
  'hierarchy',
  'composition',
  'typography',
  'spacing_density',
  'cross_screen_consistency',
  'interaction_states',
  'accessibility_runtime',
  'template_leakage',
] as const

const finding = z.strictObject({
  severity: z.enum(['blocking', 'advisory']),
  dimension: z.enum(REVIEW_DIMENSIONS),
  screenId,
  evidence: text(600),
  repair: text(600),
})

const constraintCheck = z.strictObject({
  constraint: text(300),
  status: z.enum(['met', 'unmet', 'unclear']),
  screenId,
  evidence: text(600),
})

const review = z.strictObject({
  status: z.enum(['pass', 'needs_changes']),
  summary: text(600),
  constraints: z.array(constraintCheck).max(12).optional(),
  findings: z.array(finding).max(8),
})

export type AcceptedReview = z.infer<typeof review>
export type ReviewFinding = z.infer<typeof finding>

/** The author's own judgement of its finished design; never a human approval. */
export type VisualReview =
  AcceptedReview | { status: 'review_unavailable'; summary: string; findings: ReviewFinding[] }

export const INVALID_REVIEW: VisualReview = {
  status: 'review_unavailable',
  summary: 'Visual critic returned an invalid review.',
  findings: [],
}

export function parseVisualReview(value: unknown): VisualReview {
  const { data } = review.safeParse(value)
  if (!data) return INVALID_REVIEW
  const isBlocked = data.findings.some(({ severity }) => severity === 'blocking')
  const isUnmet = data.constraints?.some(({ status }) => status === 'unmet')
  const agrees = data.status === 'pass' ? !isBlocked && !isUnmet : isBlocked
  return agrees ? data : INVALID_REVIEW
}

/** Tells the author the shape; `parseVisualReview` decides. */
export const visualReviewJsonSchema = toolSchema(review)
