// What a production run is asked for, how its footage is judged, and what may be spent on it.
import { z } from 'zod'

const media = z.string().meta({ record: ['media.id'] })
const made = z.string().max(200).meta({ record: [] })
const words = (most: number) => z.string().max(most)

const EVIDENCE_KINDS = ['visual', 'script', 'audio', 'motion'] as const
export type EvidenceKind = (typeof EVIDENCE_KINDS)[number]

/** One thing that must be true of the result. */
const criterion = z.object({
  id: made,
  description: words(1000),
  /** Without it no cut is accepted. */
  blocking: z.boolean(),
  evidenceKind: z.enum(EVIDENCE_KINDS),
})
export type CreativeCriterion = z.infer<typeof criterion>

/** A run's videos are portrait, and no longer than this. */
export const LONGEST_PRODUCTION_SECONDS = 60
export const MOST_PRODUCTION_SCENES = 12

const named = (most: number) => words(most).refine(text => text.trim(), 'Say what the video is about.')

export const creativeBrief = z.object({
  version: z.literal(1),
  revision: z.int().min(0),
  title: named(160),
  audience: named(4000),
  message: named(10_000),
  callToAction: words(2000),
  topic: words(2000),
  /** How it is to be made, and what earlier videos taught. */
  guidance: words(40_000).optional(),
  durationSeconds: z.int().min(4).max(LONGEST_PRODUCTION_SECONDS),
  criteria: z
    .array(criterion)
    .min(1)
    .max(20)
    .refine(all => new Set(all.map(({ id }) => id)).size === all.length, 'Name each criterion once.'),
  referenceMediaIds: z.array(media).max(30),
  referenceHashes: z.record(made, words(200)),
  formatVersionId: made.nullish(),
  companySourceVersionIds: z.array(made).max(50),
  candidateProjectIds: z.array(z.string().meta({ record: ['video_projects.id'] })).max(10),
})
export type CreativeBrief = z.infer<typeof creativeBrief>

/** "unknown" is left to the founder, who can listen and watch. */
export const VERDICTS = ['pass', 'fail', 'unknown'] as const
const finding = z.object({ criterionId: made, verdict: z.enum(VERDICTS), note: words(4000) })
export type CreativeFinding = z.infer<typeof finding>

export const creativeReview = z.object({
  id: made.optional(),
  version: z.literal(1),
  revision: z.int().min(0),
  title: words(200),
  runId: z.string().meta({ record: ['creative_runs.id'] }),
  /** The version of the candidate that was looked at. */
  subjectVersionId: made,
  /** The chosen takes, or a rendered cut. */
  stage: z.enum(['footage', 'final']),
  inspectionReceiptIds: z.array(made).max(100),
  findings: z.array(finding).max(20),
  decision: z.enum(['satisfactory', 'human_review', 'revise']),
})
export type CreativeReview = z.infer<typeof creativeReview>

export const creativeAllowance = z.object({
  version: z.literal(1),
  scope: z.literal('run'),
  subjectId: z.string().meta({ record: ['creative_runs.id'] }),
  /** Of the saved brief: another one needs another allowance. */
  subjectVersionId: made,
  maxCostCents: z.int().min(1),
  maxAttempts: z.int().min(1).max(30),
  allowedModels: z.array(words(100)).min(1).max(10),
  referenceMediaIds: z.array(media).max(30),
  referenceHashes: z.record(made, words(200)),
  formatVersionIds: z.array(made).max(10),
  expiresAt: z.iso.datetime(),
})
export type CreativeAllowance = z.infer<typeof creativeAllowance>
