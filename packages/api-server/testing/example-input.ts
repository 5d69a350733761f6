// Makes an input that a procedure's own schema accepts, with chosen values wherever a name is known.
import { z } from 'zod'

interface JsonSchema {
  type?: string
  const?: unknown
  enum?: unknown[]
  anyOf?: JsonSchema[]
  oneOf?: JsonSchema[]
  properties?: Record<string, JsonSchema>
  required?: string[]
  items?: JsonSchema
  minItems?: number
  minimum?: number
  format?: string
}

export function exampleInput(inputs: z.ZodType[], known: Record<string, unknown>): Record<string, unknown> {
  const parts = inputs.map(
    input => z.toJSONSchema(input, { io: 'input', unrepresentable: 'any' }) as JsonSchema,
  )
  return Object.assign({}, ...parts.map(part => example(part, known)))
}

function example(schema: JsonSchema, known: Record<string, unknown>): unknown {
  if (schema.const !== undefined) return schema.const
  if (schema.enum) return schema.enum[0]
  const [choice] = schema.anyOf ?? schema.oneOf ?? []
  if (choice) return example(choice, known)
  switch (schema.type) {
    case 'object': {
      const members = Object.entries(schema.properties ?? {}).filter(
        ([name]) => name in known || schema.required?.includes(name),
      )
      return Object.fromEntries(members.map(([name, one]) => [name, known[name] ?? example(one, known)]))
    }
    case 'array':
      return schema.minItems ? [example(schema.items ?? {}, known)] : []
    case 'integer':
    case 'number':
      return schema.minimum ?? 1
    case 'boolean':
      return true
    default:
      return schema.format === 'date-time' ? '2026-01-01T00:00:00Z' : 'text'
  }
}
