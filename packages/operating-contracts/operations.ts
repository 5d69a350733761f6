// Business operations: what a company's own tool server offers, and what the founder approves exactly.
import { z } from 'zod'
import { dateTime } from './date-time.ts'

export const operationKey = z.string().regex(/^[a-z][A-Za-z0-9_]{0,63}$/)
const label = (longest: number) => z.string().trim().min(1).max(longest)
const digest = z.string().length(64)

const fieldBase = { key: operationKey, label: label(160), required: z.boolean() }

export const operationFieldSchema = z.discriminatedUnion('type', [
  z.strictObject({ ...fieldBase, type: z.literal('identity') }),
  z.strictObject({ ...fieldBase, type: z.literal('text'), maxLength: z.int().min(1).max(10_000) }),
  z.strictObject({ ...fieldBase, type: z.literal('integer'), minimum: z.int(), maximum: z.int() }),
  z.strictObject({ ...fieldBase, type: z.literal('enum'), options: z.array(label(160)).min(1).max(100) }),
  z.strictObject({ ...fieldBase, type: z.literal('boolean') }),
])

const RAW_DISPATCH = ['sql', 'http', 'shell', 'eval', 'code', 'request', 'fetch']
const RAW_DISPATCH_FIELDS = [
  'sql',
  'url',
  'endpoint',
  'toolName',
  'toolInput',
  'command',
  '__proto__',
  'constructor',
  'prototype',
]

export const operationContractSchema = z
  .strictObject({
    schemaVersion: z.literal(1),
    key: operationKey.refine(
      key =>
        !key
          .toLowerCase()
          .split('_')
          .some(part => RAW_DISPATCH.includes(part)),
      'Raw dispatch operations are not supported.',
    ),
    title: label(160),
    description: label(2000),
    targetField: operationKey,
    fields: z.array(operationFieldSchema).min(1).max(24),
    effects: z
      .array(
        z.enum([
          'credit_balance',
          'entitlement',
          'account_state',
          'notification',
          'email',
          'refund',
          'booking_state',
        ]),
      )
      .min(1)
      .max(7),
    requestKeyField: operationKey.optional(),
  })
  .superRefine((contract, context) => {
    const fault = (message: string) => context.addIssue({ code: 'custom', message })
    const { fields, requestKeyField } = contract
    const target = fields.find(field => field.key === contract.targetField)
    const unique = new Set(fields.map(field => field.key)).size === fields.length
    if (!unique || target?.type !== 'identity' || !target.required)
      fault('Declare unique fields and one required target identity.')
    const requestKey = fields.find(field => field.key === requestKeyField)
    if (
      requestKeyField &&
      !(requestKey?.type === 'text' && requestKey.required && requestKey.maxLength >= 64)
    )
      fault('The request key must be a required text field of at least 64 characters.')
    for (const field of fields)
      if (RAW_DISPATCH_FIELDS.includes(field.key)) fault('Raw dispatch fields are not supported.')
    for (const field of fields)
      if (field.type === 'integer' && field.minimum > field.maximum)
        fault('The minimum must not exceed the maximum.')
  })

export const operationArgumentsSchema = z.record(
  operationKey,
  z.union([z.string().max(10_000), z.int(), z.boolean()]),
)

export const operationTargetQuerySchema = z.strictObject({ queryId: z.uuid(), versionId: z.uuid() })

export const operationDefinitionSchema = z.strictObject({
  schemaVersion: z.literal(1),
  enabled: z.boolean(),
  connectionId: z.uuid(),
  connectionRevision: digest,
  contract: operationContractSchema,
  tools: z.strictObject({ apply: operationKey }),
  schemaHash: digest,
  targetQuery: operationTargetQuerySchema,
  verifiedAt: dateTime(),
})

/** The one record that an operation changes, as it was read. */
export const operationTargetSchema = z.strictObject({
  id: z.string().min(1).max(200),
  label: z.string().min(1).max(500),
  revision: z.string().max(1000).nullable(),
  facts: z
    .record(z.string().max(128), z.string().max(2000).nullable())
    .refine(facts => Object.keys(facts).length <= 24, 'A target has at most 24 facts.'),
  readAt: dateTime(),
})

export const operationPreparationSchema = z.strictObject({
  schemaVersion: z.literal(1),
  // Follows from the request that made the workspace, so it is no UUID by the book.
  workspaceId: z.guid(),
  operationId: z.uuid(),
  operationVersionId: z.uuid(),
  definition: operationDefinitionSchema,
  arguments: operationArgumentsSchema,
  target: operationTargetSchema,
  preparedAt: dateTime(),
  expiresAt: dateTime(),
})

/** The payload of an action of type execute_workspace_mcp. */
export const operationActionSchema = z.strictObject({
  preparationId: z.uuid(),
  preparationVersionId: z.uuid(),
  preparation: operationPreparationSchema,
})

export type OperationAction = z.infer<typeof operationActionSchema>
export type OperationField = z.infer<typeof operationFieldSchema>
export type OperationContract = z.infer<typeof operationContractSchema>
export type OperationArguments = z.infer<typeof operationArgumentsSchema>
export type OperationDefinition = z.infer<typeof operationDefinitionSchema>
export type OperationTarget = z.infer<typeof operationTargetSchema>
export type OperationPreparation = z.infer<typeof operationPreparationSchema>
