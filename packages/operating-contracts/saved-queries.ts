import { z } from 'zod'
import { isTimezone } from './days.ts'
import { operationKey } from './operations.ts'
import { columnSchema, sourceBindingSchema } from './reads.ts'

const isDistinct = (names: string[]) => new Set(names).size === names.length

const queryParameterSchema = z
  .strictObject({
    name: operationKey,
    type: z.enum(['text', 'integer', 'decimal', 'boolean', 'date', 'timestamp', 'enum']),
    required: z.boolean(),
    options: z.array(z.string().max(200)).min(1).max(100).optional(),
  })
  .refine(({ type, options }) => type !== 'enum' || options, 'Enum parameters need explicit options.')
export type QueryParameter = z.infer<typeof queryParameterSchema>

const written = {
  statement: z.string().min(1).max(65_536),
  parameters: z
    .array(queryParameterSchema)
    .max(32)
    .refine(all => isDistinct(all.map(({ name }) => name)), 'Parameter names must be unique.'),
}

/** The kind of connection that each language is for. */
const READS = { postgres: 'postgres', hogql: 'posthog' } as const

export const savedQuerySchema = z
  .strictObject({
    schemaVersion: z.literal(1),
    title: z.string().trim().min(1).max(160),
    source: sourceBindingSchema,
    query: z.discriminatedUnion('kind', [
      z.strictObject({ kind: z.literal('postgres'), ...written }),
      z.strictObject({ kind: z.literal('hogql'), ...written }),
    ]),
    columns: z
      .array(columnSchema)
      .min(1)
      .max(100)
      .refine(all => isDistinct(all.map(({ key }) => key)), 'Output names must be unique.'),
    /** What the result says, and what it leaves out. */
    meaning: z.strictObject({
      description: z.string().min(1).max(4000),
      timezone: z.string().min(1).max(100).refine(isTimezone, 'Use an IANA timezone.'),
      exclusions: z.array(z.string().max(1000)).max(30),
      evidenceIds: z.array(z.string().max(200)).max(50),
      provenance: z.enum(['founder_stated', 'tool_observed', 'external_source', 'inferred']),
    }),
  })
  .refine(
    ({ source, query }) => source.kind === READS[query.kind],
    'Postgres queries read a Postgres connection; HogQL queries read PostHog.',
  )
export type SavedQuery = z.infer<typeof savedQuerySchema>
