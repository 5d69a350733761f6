import { randomUUID } from 'node:crypto'
import {
  AD_CALLS_TO_ACTION,
  type AdDraft,
  adDraftSchema,
  adLimit,
  audienceLimit,
  budgetLimit,
  lastDayOf,
  leastDailyCents,
  maxSpend,
  money,
  runAdAction,
} from '@quorvane/operating-contracts'
import { z } from 'zod'
import { timezoneOf } from '../account/clock.ts'
import type { Services } from '../context.ts'
import { findConversationIn } from '../conversations/conversation.ts'
import { propose } from '../decisions/propose.ts'
import { proposeOnce } from '../decisions/propose-once.ts'
import { notFound, Refusal } from '../refusal.ts'
import { accountsState } from '../social/social-accounts.ts'
import { madeId } from '../store/record-id.ts'
import type { Store } from '../store/store.ts'
import { cut } from '../text.ts'
import { inWorkspace } from '../trpc.ts'
import { type AdDocument, findAd } from './ad.ts'
import { adOptions } from './ad-options.ts'
import { publishedAt } from './ad-order.ts'
import type { AdPayload } from './ad-payload.ts'
import { beforeChange, requirePossible } from './ad-runner.ts'
import { lookAtAds } from './unconfirmed-changes.ts'

type Described = Pick<AdPayload, 'adId' | 'labels' | 'ad' | 'currency'> & {
  endsAt: string
  dailyCents: number
}
type NewAd = Extract<AdDraft, { op: 'launch' | 'boost' }>
type AdChange = Exclude<AdDraft, NewAd>

/** Whatever could spend money waits for the founder's approval. */
export const proposeAd = inWorkspace
  .input(z.object({ input: z.object({ draft: adDraftSchema, requestKey: madeId }) }))
  .mutation(async ({ ctx, input: { input } }): Promise<{ adId: string }> => {
    const { store, workspace } = ctx
    const { draft, requestKey } = input
    const missionId = draft.op === 'launch' ? draft.missionId : null
    if (missionId) findConversationIn(store, workspace, missionId)
    const creative = creativeOf(store, workspace.id, draft)
    await lookAtAds(ctx, workspace.id)
    const described = creative
      ? await describeNew(ctx, workspace.id, draft as NewAd, creative)
      : describeKnown(store, workspace.id, draft as AdChange)
    const { endsAt, dailyCents, ...known } = described
    const zone = timezoneOf(store, workspace.id)
    const payload: AdPayload = {
      ...known,
      intent: draft,
      maxSpendCents: maxSpend(dailyCentsOf(draft) ?? dailyCents, store.now(), lastDayOf(endsAt, zone), zone),
      reason: null,
    }
    return store.write(touch =>
      proposeOnce(
        store,
        touch,
        { workspaceId: workspace.id, procedure: 'proposeAd', requestKey, draft },
        () => {
          requirePossible(store, workspace.id, payload)
          const place = { workspaceId: workspace.id, missionId }
          const action = propose(ctx, touch, place, runAdAction, payload)
          if (creative) {
            const { name, platform } = payload.labels
            const document: AdDocument = {
              name,
              platform,
              currency: payload.currency,
              dailyBudgetCents: dailyCents,
              endsAt,
              lastError: null,
              audience: (draft as NewAd).audience,
            }
            const at = store.now().toISOString()
            store.insert('ads', {
              id: payload.adId,
              workspace_id: workspace.id,
              mission_id: missionId,
              status: 'awaiting_approval',
              document: JSON.stringify(document),
              action_id: action.id,
              created_at: at,
              updated_at: at,
            })
          }
          touch({ workspaceId: workspace.id, entity: 'social', id: payload.adId })
          return { actionId: action.id, answer: { adId: payload.adId } }
        },
      ),
    )
  })

const dailyCentsOf = (draft: AdDraft) => ('dailyBudgetCents' in draft ? draft.dailyBudgetCents : null)

/** What people will see; none for a change of an ad that they see already. */
function creativeOf(store: Store, workspaceId: string, draft: AdDraft) {
  if (draft.op === 'boost') {
    const { text } = publishedAt(store, workspaceId, draft.postId, draft.accountId)
    const line = text.trim().replace(/\s+/g, ' ')
    const name = line.length > 80 ? `${cut(line, 79).trimEnd()}…` : line
    return { name: name || 'Post', creative: text || null }
  }
  if (draft.op !== 'launch') return null
  const image = store.get(
    `SELECT 1 FROM media WHERE id = ? AND workspace_id = ? AND mime_type LIKE 'image/%'`,
    draft.mediaId,
    workspaceId,
  )
  if (!image) throw notFound('image')
  const { headline, body, callToAction } = draft
  return { name: headline, creative: [headline, body, `[${AD_CALLS_TO_ACTION[callToAction]}]`].join('\n') }
}

async function describeNew(
  services: Services,
  workspaceId: string,
  { op, accountId, adAccountId, audience, endsAt, dailyBudgetCents }: NewAd,
  creative: { name: string; creative: string | null },
): Promise<Described> {
  const { accounts, selectedIds } = accountsState(services.store, workspaceId)
  const account = accounts.find(({ id }) => id === accountId)
  if (account?.status !== 'active' || !selectedIds.includes(accountId))
    throw new Refusal('PRECONDITION_FAILED', 'This account is not connected. Choose another one.')
  const { platform } = account
  const { currency, adAccounts } = await adOptions(services, workspaceId, accountId)
  const payer = adAccounts.find(({ id }) => id === adAccountId)
  if (!payer?.usable)
    throw new Refusal(
      'PRECONDITION_FAILED',
      payer?.reason ?? 'This ad account can’t be used. Choose another one.',
    )
  const least = leastDailyCents(platform, payer.minimumDailyCents)
  const limit =
    adLimit(platform, op) ??
    (audience.kind === 'reach' ? audienceLimit(platform, audience) : null) ??
    (dailyBudgetCents < least ? budgetLimit(platform, money(least, currency)) : null)
  if (limit) throw new Refusal('BAD_REQUEST', limit)
  if (audience.kind === 'saved') {
    const known = payer.audiences.find(({ id }) => id === audience.audienceId)
    if (known?.name !== audience.name)
      throw new Refusal('CONFLICT', 'This saved audience changed. Choose it again.')
  } else if (audience.ageMin > audience.ageMax)
    throw new Refusal('BAD_REQUEST', 'The youngest age is above the oldest.')
  return {
    adId: randomUUID(),
    labels: { ...creative, account: account.label, adAccount: payer.name, platform: account.platform },
    ad: null,
    currency,
    endsAt,
    dailyCents: dailyBudgetCents,
  }
}

function describeKnown(store: Store, workspaceId: string, draft: AdChange): Described {
  const ad = findAd(store, workspaceId, draft.adId)
  const { name, platform, endsAt, currency } = ad
  const before = beforeChange(ad, draft)
  if (!ad.provider_ad_id || !endsAt)
    throw new Refusal('PRECONDITION_FAILED', 'This ad does not run on its network, so it can’t be changed.')
  return {
    adId: ad.id,
    labels: { name, platform, creative: name, account: null, adAccount: null },
    ad: before,
    currency,
    endsAt,
    dailyCents: before.dailyBudgetCents,
  }
}
