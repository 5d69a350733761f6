import { z } from 'zod'
import { findConversationIn } from '../conversations/conversation.ts'
import { idOf } from '../store/record-id.ts'
import { inWorkspace } from '../trpc.ts'
import { adsOfInitiative, spendOf } from './ad.ts'
import type { InitiativeAd } from './records.ts'

export const listInitiativeAds = inWorkspace
  .input(z.object({ missionId: idOf('conversations') }))
  .query(({ ctx: { store, workspace }, input }): InitiativeAd[] => {
    const { id } = findConversationIn(store, workspace, input.missionId)
    const spent = spendOf(store, workspace.id)
    return adsOfInitiative(store, id).map(ad => ({
      adId: ad.id,
      status: ad.status,
      name: ad.name,
      platform: ad.platform,
      dailyBudgetCents: ad.dailyBudgetCents,
      spendCents: spent.get(ad.id) ?? null,
      currency: ad.currency,
    }))
  })
