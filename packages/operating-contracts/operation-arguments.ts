// What the founder or an agent fills in for one operation, as its contract asks for it.
import { z } from 'zod'
import { OPERATING_LIMITS } from './limits.ts'
import type { OperationArguments, OperationContract, OperationField } from './operations.ts'

/** All fields but the request key, which is never filled in by anyone. */
export const fieldsToFill = ({ fields, requestKeyField }: OperationContract) =>
  fields.filter(field => field.key !== requestKeyField)

function fieldSchema(field: OperationField): z.ZodType {
  switch (field.type) {
    case 'identity':
      return z.string().trim().min(1).max(200)
    case 'text':
      return z.string().max(field.maxLength)
    case 'integer':
      return z.int().min(field.minimum).max(field.maximum)
    case 'enum':
      return z.enum(field.options)
    case 'boolean':
      return z.boolean()
    default:
      return field satisfies never
  }
}

const shapeOf = (fields: OperationField[]) =>
  z.strictObject(
    Object.fromEntries(
      fields.map(field => [field.key, field.required ? fieldSchema(field) : fieldSchema(field).optional()]),
    ),
  )

export const operationInputSchema = (contract: OperationContract) => shapeOf(fieldsToFill(contract))

/** The arguments as they are sent; throws what is wrong with them. */
export function validateOperationArguments(contract: OperationContract, raw: unknown): OperationArguments {
  // A field may be called `toString`, which every other object has by birth.
  const own = typeof raw === 'object' ? Object.assign(Object.create(null), raw) : raw
  const given = operationInputSchema(contract).parse(own) as OperationArguments
  if (new TextEncoder().encode(JSON.stringify(given)).length > OPERATING_LIMITS.requestBytes)
    throw new Error('These arguments exceed the request limit.')
  return given
}
