import { z } from 'zod'

/** A schema as tools are declared with: for what comes in, without the dialect's address. */
export function toolSchema(schema: z.ZodType): Record<string, unknown> {
  const { $schema: _, ...declared } = z.toJSONSchema(schema, { io: 'input' })
  return declared
}
