// Payloads, metadata and tool arguments are whatever an agent wrote: each member is used only when it is what
// its reader expects.
import type { JsonObject } from '@quorvane/api-server'

export const textOf = (value: unknown): string | null => (typeof value === 'string' ? value : null)

/** A text with something in it. */
export const wordsOf = (value: unknown): string | null => textOf(value) || null

export const numberOf = (value: unknown): number | null => (typeof value === 'number' ? value : null)

export const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

export const recordOf = (value: unknown): JsonObject =>
  typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as JsonObject) : {}
