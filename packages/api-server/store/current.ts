import { z } from 'zod'
import { Refusal } from '../refusal.ts'

type Revision = string | number

/**
 * Whoever changes a record names the revision that was on screen; a newer one is never overwritten or decided on
 * unseen. Only inside the write that makes the change.
 */
export function requireCurrent(current: Revision, seen: Revision | null | undefined) {
  if (seen !== current)
    throw new Refusal('CONFLICT', 'This changed since you opened it. Look at it again, then decide anew.')
}

export const seenRevision = z.int().meta({ examples: [1] })
