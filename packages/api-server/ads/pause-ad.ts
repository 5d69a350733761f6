import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { askOnce } from '../integrations/tool-server/ask-once.ts'
import { Refusal } from '../refusal.ts'
import { madeId } from '../store/record-id.ts'
import { inWorkspace } from '../trpc.ts'
import { withAdNetwork } from './ad-network.ts'
import { isOn, readReport } from './read-report.ts'

/** At once, by the founder's own press: it can only save money. */
export const pauseAd = inWorkspace
  .input(z.object({ input: z.object({ providerAdId: madeId }) }))
  .mutation(async ({ ctx, input: { input } }): Promise<{ paused: true }> => {
    const { store, workspace } = ctx
    return withAdNetwork(ctx, workspace.id, async network => {
      const reply = await askOnce(
        network.server,
        network.tools.run,
        { op: 'pause', ad: input.providerAdId },
        randomUUID(),
      )
      if (reply?.status === 'rejected')
        throw new Refusal('BAD_REQUEST', reply.message || 'The network did not pause this ad.')
      // The networks have the last word: a lost answer may hide a pause, and a good one an ad that goes on.
      const { ads } = await readReport(store, workspace.id, network)
      const ad = ads.find(({ id }) => id === input.providerAdId)
      if (reply ? ad && isOn(ad) : !ad || isOn(ad))
        throw new Refusal(
          'BAD_REQUEST',
          'The network did not confirm the pause, and the ad may still run. Try again.',
        )
      return { paused: true }
    })
  })
