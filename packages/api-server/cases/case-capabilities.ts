import { z } from 'zod'
import { idOf } from '../store/record-id.ts'
import { inWorkspace } from '../trpc.ts'
import { findCase } from './case.ts'
import { sourceOfCase, threadIdOf, unavailableSince, withSupportSource } from './known-sources.ts'
import type { CaseCapabilities } from './records.ts'

const unavailable = (reason: string): CaseCapabilities => ({
  available: false,
  reason,
  statuses: [],
  reply: { supported: false, maxLength: 5000 },
})

/** What the case's source allows at this moment. */
export const getCaseCapabilities = inWorkspace
  .input(z.object({ caseId: idOf('cases') }))
  .query(async ({ ctx, input }): Promise<CaseCapabilities> => {
    const row = findCase(ctx.store, ctx.workspace.id, input.caseId)
    if (threadIdOf(row)) return unavailable('Answer it in the inbox, where it was written.')
    if (!row.source) return unavailable('This case did not come from a support source.')
    if (unavailableSince(ctx.store, row))
      return unavailable('The support source of this case is not connected.')
    return withSupportSource(ctx, sourceOfCase(ctx.store, row), async ({ can: { reply, statuses } }) => ({
      available: Boolean(reply || statuses.length),
      reason: reply || statuses.length ? '' : 'This source only lets its conversations be read.',
      statuses,
      reply: { supported: Boolean(reply), maxLength: reply?.maxLength ?? 5000 },
    }))
  })
