import { z } from 'zod'
import { agentTool } from '../host-tools/agent-tool.ts'
import type { Store } from '../store/store.ts'
import { adsOf } from './ad.ts'

export const readAdsTool = agentTool({
  name: 'read_ads',
  description:
    'The ads that were made in Quorvane, the newest first: where each stands, its budget and what it spent so far, in hundredths of its currency, and its results: the purchases and sign-ups that its network traced to it, which can be fewer than there were. Ads can only be proposed by the founder.',
  readOnly: true,
  input: z.object({}),
  run({ services: { store }, conversation: { workspace_id: workspaceId } }) {
    const broughtBy = figuresOf(store, workspaceId)
    return adsOf(store, workspaceId).map(
      ({ id, name, platform, status, currency, dailyBudgetCents, endsAt, lastError }) => ({
        adId: id,
        name,
        platform,
        status,
        // As the founder reads it beside the ad.
        ...(lastError && { reason: lastError }),
        currency,
        dailyBudgetCents,
        endsAt,
        spentCents: broughtBy.get(id)?.cents ?? null,
        results: broughtBy.get(id)?.results ?? null,
      }),
    )
  },
})

const figuresOf = (store: Store, workspaceId: string) =>
  new Map(
    store
      .all<{ ad_id: string; cents: number; results: number }>(
        'SELECT ad_id, sum(cents) AS cents, round(sum(results)) AS results FROM ad_spend WHERE workspace_id = ? GROUP BY ad_id',
        workspaceId,
      )
      .map(row => [row.ad_id, row]),
  )
