// Exactly what approving an ad runs, from whatever payload was stored.
import type { JsonObject } from '@quorvane/api-server'
import { adActionTitle, money } from '@quorvane/operating-contracts'
import { formatDateTime } from '../lib/dates.ts'
import { listOf, numberOf, recordOf, textOf, wordsOf } from './loose.ts'

/**
 * Null for a kind other than 'saved' or 'reach' lets the caller fall back to another audience.
 * Countries US and CA with ages 18 and 65 read "US, CA · ages 18–65".
 */
export function audienceLine(value: unknown): string | null {
  const { kind, name, countries, ageMin, ageMax } = recordOf(value)
  if (kind === 'saved') return wordsOf(name)
  if (kind !== 'reach' || !Array.isArray(countries)) return null
  return `${listOf(countries).join(', ')} · ages ${ageMin}–${ageMax}`
}

export interface AdApproval {
  title: string
  lines: { label: string; value: string }[]
  reason: string | null
  /** The post that is promoted. */
  postId: string | null
  /** The picture of a new ad. */
  mediaId: string | null
}

export function adApproval(payload: JsonObject | null | undefined): AdApproval | null {
  // The title decides whether the payload is an ad action at all; without one the whole approval
  // is null.
  const title = adActionTitle(payload)
  if (!title) return null
  const intent = recordOf(payload?.intent)
  const labels = recordOf(payload?.labels)
  const ad = recordOf(payload?.ad)
  const currency = wordsOf(payload?.currency) ?? wordsOf(intent.currency)
  // Compares with null so that zero still counts as an amount. 1500 cents in EUR give "€15.00";
  // without a currency the result is null and the line is dropped.
  const amount = (value: unknown) => {
    const cents = numberOf(value)
    return cents !== null && Number.isFinite(cents) && currency ? money(cents, currency) : null
  }
  const endsAt = wordsOf(intent.endsAt) ?? wordsOf(ad.endsAt)
  // A pause names just the ad, by its label or else its provider id. The other operations share
  // one list of candidates, where the intent's value wins over the running ad's.
  const lines: [string, string | null][] =
    intent.op === 'pause'
      ? [['Ad', wordsOf(labels.name) ?? wordsOf(intent.providerAdId)]]
      : [
          ['Creative', wordsOf(labels.creative)],
          ['Account', wordsOf(labels.account)],
          ['Ad account', wordsOf(labels.adAccount)],
          ['Audience', audienceLine(intent.audience) ?? audienceLine(ad.audience)],
          ['Link', wordsOf(intent.linkUrl)],
          ['Daily budget', amount(intent.dailyBudgetCents) ?? amount(ad.dailyBudgetCents)],
          ['Daily budget now', intent.op === 'budget' ? amount(ad.dailyBudgetCents) : null],
          ['Ends', endsAt && formatDateTime(endsAt)],
          ['Maximum spend', amount(payload?.maxSpendCents)],
        ]
  // Candidates without a value are filtered out here, so the list above may name lines that do not
  // apply.
  return {
    title,
    lines: lines.flatMap(([label, value]) => (value ? [{ label, value }] : [])),
    reason: wordsOf(payload?.reason),
    postId: intent.op === 'boost' ? textOf(intent.postId) : null,
    mediaId: wordsOf(intent.mediaId),
  }
}
