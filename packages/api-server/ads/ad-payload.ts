/*
 * Derives the payload's type from its schema, as it is after parsing.
 */
import type { runAdAction } from '@quorvane/operating-contracts'
import type { z } from 'zod'

export type AdPayload = z.output<typeof runAdAction.payload>
