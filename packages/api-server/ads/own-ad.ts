// An ad that was made here is looked after by its own id, whatever profile is chosen now, until its last day is over:
// lists leave some out, and its money runs on.
import { DAY_MS } from '@quorvane/operating-contracts'
import { orGone } from '../integrations/zernio/accounts.ts'
import { type NetworkAd, readAd } from '../integrations/zernio/ads.ts'
import type { Means } from '../means.ts'
import { notify } from '../notifications/notify.ts'
import { Refusal } from '../refusal.ts'
import { type OpenPublishing, publishingOf } from '../social/publishing.ts'
import { fromNow } from '../store/from-now.ts'
import type { Store } from '../store/store.ts'
import { type Ad, changeAd, MAKING_MS, STOPPED } from './ad.ts'

/** Not every network takes an end for a daily budget. */
export const hasEnded = (store: Store, { endsAt }: Pick<Ad, 'endsAt'>) =>
  endsAt !== null && endsAt <= store.now().toISOString()

/** Networks tell the last hours up to a day late. */
export const isCountedUp = (store: Store, { endsAt }: Pick<Ad, 'endsAt'>) =>
  endsAt !== null && endsAt <= fromNow(store, -DAY_MS)

/** As its network tells it; null while that can't be heard, or for good once it was deleted there. */
export async function readOwnAd(
  services: Means,
  { access }: OpenPublishing,
  ad: Ad,
): Promise<NetworkAd | null> {
  const { store } = services
  const { provider_ad_id: id, isOver, updated_at } = ad
  if (!id || isOver) return null
  try {
    const found = await orGone(access, accountsOf(store, ad), () => readAd(access, id))
    if (found === 'unknown')
      throw new Refusal('PRECONDITION_FAILED', 'Zernio doesn’t show it to the key that is connected now.')
    if (found !== 'gone') return found
    if (updated_at <= fromNow(store, -MAKING_MS)) noteGone(store, ad)
  } catch (cause) {
    if (!(cause instanceof Refusal)) throw cause
    tellUnfollowed(services, ad.workspace_id, [ad], cause)
  }
  return null
}

/** For whom it was started there. */
const accountsOf = (store: Store, { action_id }: Ad): string[] =>
  store
    .all<{ id: string }>(
      `SELECT payload ->> '$.intent.accountId' AS id FROM actions WHERE id = ? AND payload ->> '$.intent.accountId' <> ''`,
      action_id,
    )
    .map(({ id }) => id)

/** One that had ended before stays as it ended. */
const noteGone = (store: Store, ad: Ad) =>
  store.write(touch =>
    changeAd(store, touch, ad, {
      ...(!(hasEnded(store, ad) && STOPPED.includes(ad.status)) && {
        status: 'cancelled',
        lastError: 'It was deleted at its network.',
      }),
      isOver: true,
    }),
  )

/**
 * Says once of each ad that may spend that nobody looks after it: at once where only the founder can change that, and
 * in any case when its last day has passed.
 */
export function tellUnfollowed(
  { store }: Means,
  workspaceId: string,
  ads: readonly Ad[],
  { code, message }: Refusal,
) {
  const isFounders = code === 'PRECONDITION_FAILED' && publishingOf(store, workspaceId) !== null
  const news = ads.filter(
    ad =>
      ad.provider_ad_id &&
      !ad.isUnfollowed &&
      !STOPPED.includes(ad.status) &&
      (isFounders || hasEnded(store, ad)),
  )
  if (!news.length) return
  store.write(touch => {
    for (const ad of news) changeAd(store, touch, ad, { isUnfollowed: true })
    const [first, ...others] = news
    notify(store, touch, workspaceId, {
      kind: 'run_failed',
      title: others.length ? `${news.length} ads can’t be followed` : `“${first!.name}” can’t be followed`,
      body: `${message} Until that is settled, nothing here stops what runs on after its last day.`,
      route: '/growth?tab=ads',
    })
  })
}
