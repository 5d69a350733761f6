// Who pays for an ad, and whom it can be shown to.
import { plainText } from '../plain-text.ts'
import { readZernio, type ZernioAccess } from './ask-zernio.ts'
import { toCents } from './money.ts'
import { having } from './words.ts'

export interface AdPayer {
  id: string
  name: string
  /** Null where the network doesn't tell it. */
  currency: string | null
  usable: boolean
  reason: string | null
  minimumDailyCents: number
}

/** Who can pay for the ads of a social account. */
export const readAdPayers = (access: ZernioAccess, accountId: string): Promise<AdPayer[]> =>
  readZernio(
    access,
    (zernio, attempt) => zernio.adaccounts.listAdAccounts({ ...attempt, query: { accountId } }),
    ({ accounts = [] }) =>
      accounts.filter(having('id')).map(one => ({
        id: one.id,
        name: plainText(one.name || one.id, 200),
        currency: one.currency || null,
        usable: one.selectable !== false,
        reason: one.unusableReason ? plainText(one.unusableReason, 300) : null,
        minimumDailyCents: toCents(one.minimumDailyBudget ?? 0),
      })),
  )

/** Lists of uploaded people are no targeting that an ad can be given. */
export const readSavedAudiences = (
  access: ZernioAccess,
  { accountId, adAccountId }: { accountId: string; adAccountId: string },
): Promise<{ id: string; name: string }[]> =>
  readZernio(
    access,
    (zernio, attempt) =>
      zernio.adaudiences.listAdAudiences({
        ...attempt,
        query: { accountId, adAccountId, type: 'saved_targeting' },
      }),
    ({ audiences = [] }) =>
      audiences.flatMap(({ id, name, type }) =>
        id && type === 'saved_targeting' ? [{ id, name: plainText(name || id, 200) }] : [],
      ),
  )
