import { z } from 'zod'
import { adAudienceSchema, adDraftSchema } from '../ads/drafts.ts'
import { money } from '../money.ts'
import { socialPlatformName } from '../social/posts.ts'
import { defineAction, recordOf, type StoredPayload, wordsOf } from './action-definition.ts'

const OPERATIONS = new Map([
  ['boost', 'Boost a post'],
  ['launch', 'Run an ad'],
  ['budget', 'Change an ad’s budget'],
  ['resume', 'Resume an ad'],
  ['pause', 'Pause an ad'],
])

/** Null when it is no ad's. */
export function adActionTitle(payload: StoredPayload | null | undefined): string | null {
  const title = OPERATIONS.get(wordsOf(recordOf(payload?.intent).op) ?? '')
  const platform = wordsOf(recordOf(payload?.labels).platform)
  if (!title) return null
  return platform ? `${title} on ${socialPlatformName(platform)}` : title
}

const cents = z.int().min(0)

export const runAdAction = defineAction({
  type: 'run_ad',
  risk: 'Spend',
  name: 'an ad',
  payload: z.object({
    /** The record of the ad that it makes or changes. */
    adId: z.string(),
    intent: adDraftSchema,
    labels: z.object({
      name: z.string(),
      creative: z.string().nullable(),
      account: z.string().nullable(),
      adAccount: z.string().nullable(),
      platform: z.string(),
    }),
    /** As it was when the change was proposed. */
    ad: z
      .object({
        dailyBudgetCents: cents,
        endsAt: z.string().nullable(),
        audience: adAudienceSchema.nullable(),
      })
      .nullable(),
    maxSpendCents: cents,
    currency: z.string(),
    reason: z.string().nullable(),
  }),
  subject: ({ labels }) => wordsOf(recordOf(labels).name),
  title: payload => adActionTitle(payload) ?? 'Ad',
  effect({ intent, maxSpendCents, currency }) {
    const most = `It can spend ${money(maxSpendCents, currency)} at most until it ends.`
    switch (intent.op) {
      case 'launch':
      case 'boost':
        return `Approving starts this ad at once. ${most}`
      case 'budget':
        return `Approving sets its budget to ${money(intent.dailyBudgetCents, currency)} a day. ${most}`
      case 'resume':
        return `Approving lets this ad run and spend again. ${most}`
    }
  },
})
