import { z } from 'zod'
import { type AdOptions, adOptionsSchema } from '../integrations/tool-server/ad-tools.ts'
import { madeId } from '../store/record-id.ts'
import { inWorkspace } from '../trpc.ts'
import { withAdNetwork } from './ad-network.ts'

/** Who can pay for the ads of a social account, and whom they can be shown to. */
export const listAdOptions = inWorkspace
  .input(z.object({ input: z.object({ accountId: madeId }) }))
  .query(
    ({ ctx, input: { input } }): Promise<AdOptions> =>
      withAdNetwork(ctx, ctx.workspace.id, network =>
        network.read('options', { account: input.accountId }, adOptionsSchema),
      ),
  )
