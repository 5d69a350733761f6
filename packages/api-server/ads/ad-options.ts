/*
 * Gathers the ad accounts behind a social account and settles on one currency for all of them.
 * Accounts that can't pay in it stay in the list with a reason, and saved audiences are read only
 * for those that can. The same function serves the query and the check made before an approved ad
 * is ordered.
 */
import type { SocialAccount } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { type AdPayer, readAdPayers, readSavedAudiences } from '../integrations/zernio/ad-payers.ts'
import type { Means } from '../means.ts'
import { requirePublishing } from '../social/publishing.ts'
import { madeId } from '../store/record-id.ts'
import { inWorkspace } from '../trpc.ts'
import { ceilingOf } from './ceiling.ts'
import type { AdOptions } from './records.ts'

/** Who can pay for the ads of a social account, and whom they can be shown to. */
export const listAdOptions = inWorkspace
  .input(z.object({ input: z.object({ accountId: madeId }) }))
  .query(({ ctx, input: { input } }) => adOptions(ctx, ctx.workspace.id, input.accountId))

export async function adOptions(
  services: Means,
  workspaceId: string,
  accountId: SocialAccount['id'],
): Promise<AdOptions> {
  const { access } = requirePublishing(services, workspaceId)
  const { currency: ofCeiling, ceilingCents } = ceilingOf(services.store, workspaceId)
  const payers = await readAdPayers(access, accountId)
  // Payers without a currency can't set the common one. With no ceiling, an unusable payer in EUR
  // followed by a usable one in USD gives USD.
  const known = payers.filter(one => one.currency)
  // One amount is held against the ceiling, so all of them are in its currency.
  const currency = ceilingCents
    ? ofCeiling
    : ((known.find(one => one.usable) ?? known[0])?.currency ?? ofCeiling)
  // The order of the payers is kept. One failed reading of audiences fails the whole answer.
  const adAccounts = await Promise.all(
    payers.map(async payer => {
      const { usable, reason } = usability(payer, currency)
      const { id, name, minimumDailyCents } = payer
      const audiences = usable ? await readSavedAudiences(access, { accountId, adAccountId: id }) : []
      return { id, name, usable, reason, minimumDailyCents, audiences }
    }),
  )
  return { currency, adAccounts }
}

/**
 * A payer that is unusable already keeps its own reason, even if its currency differs too.
 */
function usability(payer: AdPayer, currency: string): Pick<AdPayer, 'usable' | 'reason'> {
  if (!payer.usable || payer.currency === currency) return payer
  return {
    usable: false,
    reason: payer.currency
      ? `This ad account pays in ${payer.currency}, and your monthly ceiling is in ${currency}.`
      : 'The network does not say in which currency this ad account pays.',
  }
}
