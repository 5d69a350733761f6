import { type Posture, postureSchema } from '@quorvane/operating-contracts'
import { z } from 'zod'
import type { JsonObject } from '../records.ts'
import type { Store } from '../store/store.ts'
import { type Company, copyAt, POSTURE } from './copies.ts'

export const postureText = z
  .string()
  .transform((text, context): unknown => {
    try {
      return JSON.parse(text)
    } catch {
      context.addIssue('The agent posture is not valid JSON.')
      return z.NEVER
    }
  })
  .pipe(z.record(z.string(), z.unknown()))

/** The founder's choices for this company, else those for all of them. */
export function postureOf(store: Store, company: Company): JsonObject | null {
  const copy = copyAt(store, company, POSTURE, 'workspace') ?? copyAt(store, company, POSTURE, 'account')
  return copy ? postureText.parse(copy.content) : null
}

export const chosenPosture = (store: Store, company: Company): Posture =>
  postureSchema.parse(postureOf(store, company) ?? {})
