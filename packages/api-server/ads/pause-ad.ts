import { z } from 'zod'
import { readAd } from '../integrations/zernio/ads.ts'
import { switchAd } from '../integrations/zernio/run-ads.ts'
import { Refusal } from '../refusal.ts'
import { requirePublishing } from '../social/publishing.ts'
import { madeId } from '../store/record-id.ts'
import { inWorkspace } from '../trpc.ts'
import { adsOf, findAd } from './ad.ts'
import { isOn } from './ad-changes.ts'
import { bringInLine } from './bring-in-line.ts'
import { ownAdFinder } from './match-ads.ts'
import { readOwnAd } from './own-ad.ts'

/** At once, by the founder's own press: it can only save money. */
export const pauseAd = inWorkspace
  .input(z.object({ input: z.object({ providerAdId: madeId }) }))
  .mutation(async ({ ctx, input: { input } }): Promise<{ paused: true }> => {
    const { store, workspace } = ctx
    const publishing = requirePublishing(ctx, workspace.id)
    const sent = await switchAd(publishing.access, input.providerAdId, 'paused')
    if (sent.state === 'refused') {
      const own = adsOf(store, workspace.id).find(one => one.provider_ad_id === input.providerAdId)
      // Nothing needs to be paused that was deleted there.
      if (own && !(await readOwnAd(ctx, publishing, own)) && findAd(store, workspace.id, own.id).isOver)
        return { paused: true }
      throw new Refusal('BAD_REQUEST', sent.reason)
    }
    // The network has the last word: a lost answer may hide a pause.
    const there = await readAd(publishing.access, input.providerAdId)
    if (isOn(there))
      throw new Refusal(
        'BAD_REQUEST',
        'The network did not confirm the pause, and the ad may still run. Try again.',
      )
    const own = ownAdFinder(adsOf(store, workspace.id))(there)
    // That is no news to whoever pressed, and needs no reason.
    if (own) await bringInLine(ctx, publishing, { ...own, status: 'paused', lastError: null }, there)
    else store.write(touch => touch({ workspaceId: workspace.id, entity: 'social' }))
    return { paused: true }
  })
