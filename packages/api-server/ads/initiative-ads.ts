import { z } from 'zod'
import { findConversationIn } from '../conversations/conversation.ts'
import { idOf } from '../store/record-id.ts'
import { inWorkspace } from '../trpc.ts'
import type { InitiativeAd } from './records.ts'

/** What the company runs on a network through Quorvane. */
export interface AdRow {
  id: string
  workspace_id: string
  mission_id: string | null
  /** The network's own id, once it is there. */
  provider_ad_id: string | null
  status: string
  /** `AdDocument` as JSON. */
  document: string
  created_at: string
  updated_at: string
}

export interface AdDocument extends Omit<InitiativeAd, 'adId' | 'status'> {
  /** The instant at which it stops. */
  endsAt: string | null
  lastError: string | null
}

export const listInitiativeAds = inWorkspace
  .input(z.object({ missionId: idOf('conversations') }))
  .query(({ ctx: { store, workspace }, input }): InitiativeAd[] => {
    const { id } = findConversationIn(store, workspace, input.missionId)
    return store.all<AdRow>('SELECT * FROM ads WHERE mission_id = ? ORDER BY rowid DESC', id).map(row => {
      const { name, platform, dailyBudgetCents, spendCents, currency } = JSON.parse(
        row.document,
      ) as AdDocument
      return { adId: row.id, status: row.status, name, platform, dailyBudgetCents, spendCents, currency }
    })
  })
