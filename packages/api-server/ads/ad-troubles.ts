import { publishingOf } from '../social/publishing.ts'
import type { Store } from '../store/store.ts'
import type { Trouble } from '../troubles/records.ts'
import { runningAds } from './ad.ts'

/** Ads that spend money against the founder's word, or may do so unseen. */
export function adTroubles(store: Store, workspaceId: string): Trouble[] {
  // Without a connection nobody could say when that ends.
  const isConnected = publishingOf(store, workspaceId) !== null
  return runningAds(store, workspaceId, []).flatMap(({ id, name, status, lastError, isUnfollowed }) => {
    const isStuck = status === 'mismatch'
    if (!isStuck && !(isUnfollowed && isConnected)) return []
    return {
      id: `ad-${id}`,
      title: isStuck ? `“${name}” runs on and spends money` : `“${name}” can’t be followed`,
      detail: (isStuck && lastError) || 'If it runs on after its last day, nothing here stops it.',
      route: '/growth?tab=ads',
      actionLabel: 'Open ads',
    }
  })
}
