// What agents may propose to the founder. One definition serves the proposal, which it checks, the executor and the
// card.
import type { z } from 'zod'

export const RISKS = ['Spend', 'Critical', 'Authorize', 'Write', 'Draft', 'Read'] as const
export type Risk = (typeof RISKS)[number]

/** A payload as it was stored, perhaps by an earlier version. */
export type StoredPayload = Record<string, unknown>

export interface ActionDefinition<Payload extends z.ZodType = z.ZodType, Type extends string = string> {
  type: Type
  risk: Risk
  /** What kind of thing is decided, for the middle of a sentence. */
  name: string
  /** The founder may send it back for changes: its agent hears at once, and proposes it anew. */
  revisable?: true
  /** Everything that an approval covers: the founder is shown exactly this. */
  payload: Payload
  /** What tells one such action from others of its kind; it must read any payload. */
  subject?(payload: StoredPayload): string | null
  /** The one-line name of one such action; it must read any payload. */
  title(payload: StoredPayload, initiativeTitle: string | null): string
  /** Why it is proposed or what it holds, where that isn't the payload's `reason`; it too must read any payload. */
  detail?(payload: StoredPayload): string
  /** What an approval does, in plain words and with the numbers; absent where the card's own review says it. */
  effect?(payload: z.output<Payload>, now: Date): string
}

export const defineAction = <Payload extends z.ZodType, const Type extends string>(
  definition: ActionDefinition<Payload, Type>,
) => definition

export const counted = (count: number, one: string, many = `${one}s`) =>
  `${count} ${count === 1 ? one : many}`

/** A text with something in it. */
export const wordsOf = (value: unknown): string | null => (typeof value === 'string' && value ? value : null)

export const recordOf = (value: unknown): StoredPayload =>
  typeof value === 'object' && value !== null ? (value as StoredPayload) : {}

export const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

export const initiativeName = (payload: StoredPayload, initiativeTitle: string | null) =>
  wordsOf(payload.initiativeTitle) ?? (initiativeTitle || 'Untitled')
