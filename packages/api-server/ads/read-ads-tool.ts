import { z } from 'zod'
import { agentTool } from '../host-tools/agent-tool.ts'
import { adsOf, spendOf } from './ad.ts'

export const readAdsTool = agentTool({
  name: 'read_ads',
  description:
    'The ads that were made in Quorvane, the newest first: where each stands, its budget and what it spent so far, in hundredths of its currency. Ads can only be proposed by the founder.',
  readOnly: true,
  input: z.object({}),
  run({ services: { store }, conversation: { workspace_id: workspaceId } }) {
    const spent = spendOf(store, workspaceId)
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
        spentCents: spent.get(id) ?? null,
      }),
    )
  },
})
