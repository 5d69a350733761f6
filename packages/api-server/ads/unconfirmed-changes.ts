// Changes of ads whose answer got lost. A network may take minutes over one, and a truthful "It did not" in that time
// would free the money of an ad that is about to run: so they are looked for, and the founder is asked later.
import { runAdAction } from '@quorvane/operating-contracts'
import type { Services } from '../context.ts'
import { settle, tellFounder } from '../decisions/execution.ts'
import { fromNow } from '../store/from-now.ts'
import type { Store } from '../store/store.ts'
import { findAd, MAKING_MS } from './ad.ts'
import { hasHappened, settlementOf } from './ad-changes.ts'
import type { AdPayload } from './ad-payload.ts'
import { onNetwork } from './match-ads.ts'
import { readReport } from './read-report.ts'

/** The oldest first. */
const unconfirmedChanges = (store: Store, workspaceId: string) =>
  store
    .all<{ id: string; summary: string; payload: string; since: string }>(
      `SELECT e.id, e.summary, a.payload, e.updated_at AS since FROM executions e JOIN actions a ON a.id = e.action_id
       WHERE e.workspace_id = ? AND e.state = 'unconfirmed' AND a.type = ? ORDER BY e.rowid`,
      workspaceId,
      runAdAction.type,
    )
    .map(row => ({ ...row, payload: JSON.parse(row.payload) as AdPayload }))

/** Those that must show at the network by now, if they ever will. */
export const changesToAskAbout = (store: Store, workspaceId: string) =>
  unconfirmedChanges(store, workspaceId).filter(({ since }) => since <= fromNow(store, -MAKING_MS))

/** Reads the networks, and settles what they show to have happened. */
export async function lookAtAds(services: Services, workspaceId: string) {
  const { store } = services
  const { ads } = await readReport(services, workspaceId)
  for (const { id, payload } of unconfirmedChanges(store, workspaceId)) {
    const there = onNetwork(ads, findAd(store, workspaceId, payload.adId))
    if (there && hasHappened(payload, there) && !isOvertaken(store, workspaceId, id, payload))
      store.write(touch => settle(services, touch, id, settlementOf(payload, there), 'source'))
  }
}

/** How an ad stands may be the work of a later change of it. That it is there at all can't. */
const isOvertaken = (store: Store, workspaceId: string, executionId: string, { adId, ad }: AdPayload) =>
  ad !== null &&
  store.get(
    `SELECT 1 FROM executions e JOIN actions a ON a.id = e.action_id
     WHERE e.workspace_id = ? AND e.rowid > (SELECT rowid FROM executions WHERE id = ?) AND e.state <> 'failed'
       AND a.type = ? AND json_extract(a.payload, '$.adId') = ?`,
    workspaceId,
    executionId,
    runAdAction.type,
    adId,
  ) !== undefined

/** Once for each. */
export function askFounder(services: Services, workspaceId: string) {
  const { store } = services
  for (const { id, payload } of changesToAskAbout(store, workspaceId)) {
    if (store.get('SELECT 1 FROM notifications WHERE waits_for = ?', id)) continue
    store.write(touch => {
      tellFounder(services, touch, id)
      touch({ workspaceId, entity: 'social', id: payload.adId })
    })
  }
}
