// What became of an approved action that reaches outside Quorvane.
import { z } from 'zod'
import { dateTime } from './date-time.ts'
import { operationTargetSchema } from './operations.ts'

export const operationExecutionStateSchema = z.enum([
  'queued',
  'running',
  'unconfirmed',
  'succeeded',
  'failed',
])
export type OperationExecutionState = z.infer<typeof operationExecutionStateSchema>

/** The answer of a company's own tool. */
export const operationReplySchema = z.strictObject({
  status: z.enum(['applied', 'already_applied', 'rejected']),
  message: z.string().max(2000).optional(),
})

export const operationOutcomeSchema = z.strictObject({
  reply: operationReplySchema.nullable(),
  /** The record that was to change, as read before and after. */
  before: operationTargetSchema.nullable(),
  after: operationTargetSchema.nullable(),
  confirmation: z.enum(['changed', 'unchanged', 'unavailable']).nullable(),
})
export type OperationOutcome = z.infer<typeof operationOutcomeSchema>

export const operationExecutionSchema = z.strictObject({
  id: z.uuid(),
  state: operationExecutionStateSchema,
  attempts: z.int().min(0),
  summary: z.string().max(2000),
  updatedAt: dateTime(),
  outcome: operationOutcomeSchema.nullable(),
  /** Who settled it: the outside system, or the founder where its answer got lost. */
  resolvedBy: z.enum(['source', 'founder']).nullable(),
})
export type OperationExecution = z.infer<typeof operationExecutionSchema>

const STATUS = {
  queued: { label: 'Queued', actionStatus: 'Approved' },
  running: { label: 'Running', actionStatus: 'Approved' },
  unconfirmed: { label: 'Outcome unconfirmed', actionStatus: 'Approved' },
  succeeded: { label: 'Completed', actionStatus: 'Executed' },
  failed: { label: 'Failed', actionStatus: 'Failed' },
} as const

export const operationExecutionStatus = (state: OperationExecutionState) => STATUS[state]
