// Reads of what a company already measures: the saved query, and the rows that it answers.
import { z } from 'zod'
import { dateTime } from './date-time.ts'
import { OPERATING_LIMITS } from './limits.ts'

/** The connection that a read is bound to. */
export const sourceBindingSchema = z.strictObject({
  workspaceId: z.uuid(),
  connectionId: z.uuid(),
  revision: z.string().min(1).max(200),
  kind: z.enum(['postgres', 'mcp', 'posthog']),
  fingerprint: z.string().regex(/^[0-9a-f]{64}$/),
})
export type SourceBinding = z.infer<typeof sourceBindingSchema>

export const scalarTypeSchema = z.enum([
  'text',
  'integer',
  'decimal',
  'boolean',
  'date',
  'timestamp',
  'local_datetime',
])
export type ScalarType = z.infer<typeof scalarTypeSchema>

// As text, so that numbers of any length keep every digit.
const integerSchema = z
  .string()
  .max(1000)
  .regex(/^-?\d+$/)
const decimalSchema = z
  .string()
  .max(1000)
  .regex(/^-?\d+(\.\d+)?([eE][+-]?\d+)?$/)

export const cellSchema = z
  .discriminatedUnion('type', [
    z.strictObject({ type: z.literal('text'), value: z.string() }),
    z.strictObject({ type: z.literal('integer'), value: integerSchema }),
    z.strictObject({ type: z.literal('decimal'), value: decimalSchema }),
    z.strictObject({ type: z.literal('boolean'), value: z.boolean() }),
    z.strictObject({ type: z.literal('date'), value: z.iso.date() }),
    z.strictObject({ type: z.literal('timestamp'), value: dateTime({ offset: true }) }),
    z.strictObject({
      type: z.literal('local_datetime'),
      value: z.iso.datetime({ local: true }).regex(/[^Z]$/, 'A local time names no zone.'),
    }),
  ])
  .nullable()
export type Cell = z.infer<typeof cellSchema>

export const columnSchema = z.strictObject({
  key: z.string().min(1).max(128),
  label: z.string().min(1).max(160),
  type: scalarTypeSchema,
  unit: z.string().max(80).optional(),
})
export type Column = z.infer<typeof columnSchema>

/** Whether a result holds everything that it was asked for. */
export const coverageSchema = z
  .strictObject({
    state: z.enum(['complete', 'partial']),
    reasons: z
      .array(z.enum(['row_limit', 'byte_limit', 'unsupported_value', 'provider_incomplete', 'sample_limit']))
      .max(5),
  })
  .refine(
    ({ state, reasons }) => (state === 'complete') === (reasons.length === 0),
    'Partial results must explain their omissions.',
  )
export type Coverage = z.infer<typeof coverageSchema>

export const parameterValueSchema = z.union([z.string().max(8000), z.boolean(), z.null()])

const columns = z.array(columnSchema).min(1).max(100)
const rows = z.array(z.array(cellSchema).max(100)).max(OPERATING_LIMITS.sampleRows)
const place = z.int().min(0).max(OPERATING_LIMITS.rows)

const readShape = {
  queryId: z.uuid(),
  queryVersionId: z.uuid(),
  source: sourceBindingSchema,
  /** What the read ran with. */
  parameters: z.record(z.string(), parameterValueSchema),
  retrievedAt: dateTime(),
  columns,
  coverage: coverageSchema,
  rowCount: place,
  expiresAt: dateTime(),
}

export const datasetSchema = z.strictObject({
  ...readShape,
  schemaVersion: z.literal(1),
  sample: rows,
  sampleCoverage: coverageSchema,
  /** Where the rows after the sample begin. */
  sampleNextOffset: place.nullable(),
  datasetId: z.uuid(),
})
export type Dataset = z.infer<typeof datasetSchema>

export const datasetPageSchema = z
  .strictObject({
    ...readShape,
    rows,
    pageCoverage: coverageSchema,
    offset: place,
    nextOffset: place.nullable(),
  })
  .refine(
    page =>
      page.rows.every(
        row =>
          row.length === page.columns.length &&
          row.every((cell, at) => cell === null || cell.type === page.columns[at]!.type),
      ),
    'Result cells must match their declared columns.',
  )
export type DatasetPage = z.infer<typeof datasetPageSchema>

export const readFailureReasonSchema = z.enum([
  'denied',
  'source_changed',
  'timeout',
  'cancelled',
  'unavailable',
  'invalid_parameters',
  'expired',
  'busy',
])
export type ReadFailureReason = z.infer<typeof readFailureReasonSchema>
