// An ad that was made here, from its proposal on. What the networks know of it is read from them.
import type { ActionStatus } from '../decisions/records.ts'
import type { Store } from '../store/store.ts'

interface AdRow {
  id: string
  workspace_id: string
  mission_id: string | null
  /** The network's own id, once it is there. */
  provider_ad_id: string | null
  status: string
  /** `AdDocument` as JSON. */
  document: string
  /** Which proposed it; none for ads from before proposals were kept. */
  action_id: string | null
  created_at: string
  updated_at: string
}

/** As the founder approved it. */
export interface AdDocument {
  name: string
  platform: string
  currency: string
  dailyBudgetCents: number
  /** The instant at which it stops. */
  endsAt: string | null
  lastError: string | null
}

export interface Ad extends Omit<AdRow, 'document'>, AdDocument {}

/** Until it was settled, an ad stands as its proposal does. */
function statusOf(status: string, proposal: ActionStatus | null): string {
  if (status !== 'awaiting_approval') return status
  if (proposal === 'Pending') return status
  return proposal === 'Approved' ? 'creating' : 'cancelled'
}

/** The newest first. */
export const adsOf = (store: Store, workspaceId: string): Ad[] =>
  store
    .all<AdRow & { proposal: ActionStatus | null }>(
      `SELECT ads.*, actions.status AS proposal FROM ads LEFT JOIN actions ON actions.id = ads.action_id
       WHERE ads.workspace_id = ? ORDER BY ads.rowid DESC`,
      workspaceId,
    )
    .map(({ proposal, document, ...row }) => ({
      ...row,
      ...(JSON.parse(document) as AdDocument),
      status: statusOf(row.status, proposal),
    }))

/** What each ad spent from a day on, by its id. */
export const spendOf = (store: Store, workspaceId: string, since = ''): Map<string, number> =>
  new Map(
    store
      .all<{ ad_id: string; cents: number }>(
        `SELECT ad_id, sum(cents) AS cents FROM ad_spend WHERE workspace_id = ? AND day >= ? GROUP BY ad_id`,
        workspaceId,
        since,
      )
      .map(({ ad_id, cents }) => [ad_id, cents]),
  )
