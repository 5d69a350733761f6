import { isRecord } from '@shared/studio/record.ts'

export const argumentsOf = (input: unknown): Record<string, unknown> => (isRecord(input) ? input : {})

/** A declared input without other fields than these. */
export const inputSchema = (properties: Record<string, object> = {}, required: string[] = []) => ({
  type: 'object',
  additionalProperties: false,
  properties,
  ...(required.length && { required }),
})

/** Nothing when it wasn't given. */
export function colorMode(value: unknown, name: string): 'light' | 'dark' | undefined {
  if (value !== undefined && value !== 'light' && value !== 'dark') throw new Error(`Invalid ${name}`)
  return value
}

export const MODE = { type: 'string', enum: ['light', 'dark'] }
