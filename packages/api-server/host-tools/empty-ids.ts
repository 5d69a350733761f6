// Some models fill in every field of a tool, and write "" for a record that they don't mean. Taken for an id, it would be
// that of the first task saved so, and the next ones would be written over it.
import { z } from 'zod'

/** Leaves out the empty ids that an input needn't have. */
export function withoutEmptyIds(schema: z.ZodType, input: unknown): unknown {
  const known = withoutWrapping(schema)
  if (!(known instanceof z.ZodObject) || typeof input !== 'object' || !input || Array.isArray(input))
    return input
  const left: Record<string, unknown> = { ...input }
  for (const [name, member] of Object.entries<z.ZodType>(known.shape))
    if (left[name] === '' && member.isOptional() && withoutWrapping(member).meta()?.record) delete left[name]
    else if (left[name]) left[name] = withoutEmptyIds(member, left[name])
  return left
}

const withoutWrapping = (schema: z.ZodType): z.ZodType =>
  schema instanceof z.ZodOptional || schema instanceof z.ZodNullable || schema instanceof z.ZodDefault
    ? withoutWrapping(schema.unwrap() as z.ZodType)
    : schema
