// Looks after the ads that were made here, whether or not a screen shows them: they spend money.
import { runAdAction } from '@quorvane/operating-contracts'
import type { Services } from '../context.ts'
import { lookOften } from '../look-often.ts'
import { Refusal } from '../refusal.ts'
import type { Store } from '../store/store.ts'
import { adsOf } from './ad.ts'
import { tellUnfollowed } from './own-ad.ts'
import { askFounder, lookAtAds } from './unconfirmed-changes.ts'

export const keepAdsInLine = (services: Services) =>
  lookOften({ everySeconds: 300, name: 'ads' }, () => followAds(services))

export async function followAds(services: Services) {
  for (const { id } of whereAdsMayRun(services.store)) {
    await lookAtAds(services, id).catch(cause => {
      // It is tried again soon.
      if (!(cause instanceof Refusal)) throw cause
      tellUnfollowed(services, id, adsOf(services.store, id), cause)
    })
    askFounder(services, id)
  }
}

/**
 * A network can switch a paused ad on again. Also where an answer got lost, and then to the ad's last day: the founder
 * may have looked too early.
 */
const whereAdsMayRun = (store: Store) =>
  store.all<{ id: string }>(
    `SELECT workspace_id AS id FROM ads WHERE (provider_ad_id IS NOT NULL OR status IN ('active', 'mismatch', 'pending_review'))
       AND document ->> '$.isOver' IS NULL
     UNION
     SELECT e.workspace_id FROM executions e JOIN actions a ON a.id = e.action_id
     JOIN ads ON ads.id = json_extract(a.payload, '$.adId')
     WHERE a.type = ? AND (e.state = 'unconfirmed' OR (e.state = 'failed' AND e.resolved_by = 'founder'
       AND e.attempts > 0 AND json_extract(ads.document, '$.endsAt') > ?))`,
    runAdAction.type,
    store.now().toISOString(),
  )
