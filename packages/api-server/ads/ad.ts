// An ad that was made here, from its proposal on. What the networks know of it is read from them.
import type { AdAudience } from '@quorvane/operating-contracts'
import type { ActionStatus } from '../decisions/records.ts'
import { settle } from '../notifications/notify.ts'
import { notFound } from '../refusal.ts'
import type { Store, Touch } from '../store/store.ts'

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
  audience?: AdAudience
  /** What the network really spends, when last read. */
  actualDailyCents?: number
  /** It was seen to stand still a day after its last one, or to be gone: nobody looks after it any more. */
  isOver?: boolean
  /** The founder knows that nobody can look after it now. */
  isUnfollowed?: boolean
}

export interface Ad extends Omit<AdRow, 'document'>, AdDocument {}

/** The network may have been told another budget than the approved one. */
export const mostDailyCents = (ad: Pick<AdDocument, 'dailyBudgetCents' | 'actualDailyCents'>) =>
  Math.max(ad.dailyBudgetCents, ad.actualDailyCents ?? 0)

/** Until it was settled, an ad stands as its proposal does. */
function statusOf(status: string, proposal: ActionStatus | null): string {
  if (status !== 'awaiting_approval') return status
  if (proposal === 'Pending') return status
  return proposal === 'Approved' ? 'creating' : 'cancelled'
}

const read = (store: Store, where: string, ...values: string[]): Ad[] =>
  store
    .all<AdRow & { proposal: ActionStatus | null; result: string | null }>(
      `SELECT ads.*, actions.status AS proposal, actions.result_summary AS result FROM ads LEFT JOIN actions ON actions.id = ads.action_id
       WHERE ${where} ORDER BY ads.rowid DESC`,
      ...values,
    )
    .map(row => {
      const document = JSON.parse(row.document) as AdDocument
      const status = statusOf(row.status, row.proposal)
      // Named one by one: spreading both takes four times as long.
      return Object.assign(document, {
        id: row.id,
        workspace_id: row.workspace_id,
        mission_id: row.mission_id,
        provider_ad_id: row.provider_ad_id,
        action_id: row.action_id,
        created_at: row.created_at,
        updated_at: row.updated_at,
        status,
        lastError: status === 'failed' ? row.result : document.lastError,
      })
    })

/** The newest first. */
export const adsOf = (store: Store, workspaceId: string) => read(store, 'ads.workspace_id = ?', workspaceId)

/** A network may take so long before it knows an ad that it runs. */
export const MAKING_MS = 10 * 60 * 1000

/** Shown to nobody any more. */
export const STOPPED = ['cancelled', 'failed', 'paused', 'completed', 'rejected', 'error', 'archived']

/** Those that may run, and the ones that are named in any case. */
export const runningAds = (store: Store, workspaceId: string, named: string[]) =>
  read(
    store,
    `ads.workspace_id = ? AND (ads.status NOT IN (SELECT value FROM json_each(?))
       OR ads.id IN (SELECT value FROM json_each(?)))`,
    workspaceId,
    JSON.stringify(STOPPED),
    JSON.stringify(named),
  )

/** The newest first. */
export const adsOfInitiative = (store: Store, id: string) => read(store, 'ads.mission_id = ?', id)

export function findAd(store: Store, workspaceId: string, id: string): Ad {
  const [ad] = read(store, 'ads.id = ? AND ads.workspace_id = ?', id, workspaceId)
  if (!ad) throw notFound('ad')
  return ad
}

type Change = Partial<AdDocument & Pick<AdRow, 'status' | 'provider_ad_id'>>

export function changeAd(store: Store, touch: Touch, { id, workspace_id }: Ad, change: Change) {
  const row = store.get<AdRow>('SELECT * FROM ads WHERE id = ?', id)!
  const { status = row.status, provider_ad_id = row.provider_ad_id, ...document } = change
  const known = JSON.parse(row.document) as AdDocument
  const next = JSON.stringify({ ...known, ...document })
  // That it can't be stopped is no news any more.
  if (row.status === 'mismatch' && status !== row.status) settle(store, touch, workspace_id, id)
  // Announced only then: whoever hears of it reads again.
  if (next === row.document && status === row.status && provider_ad_id === row.provider_ad_id) return
  store.run(
    'UPDATE ads SET status = ?, provider_ad_id = ?, document = ?, updated_at = ? WHERE id = ?',
    status,
    provider_ad_id,
    next,
    store.now().toISOString(),
    id,
  )
  touch({ workspaceId: workspace_id, entity: 'social', id })
}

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
