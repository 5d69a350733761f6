// What a network can't do with an ad, said before anyone writes one for it.
import { socialPlatformName } from '../social/posts.ts'
import type { AdDraft } from './drafts.ts'

/** Why a network takes no such ad at all; null when it does. */
export function adLimit(platform: string, op: AdDraft['op']): string | null {
  if (op !== 'launch') return null
  if (platform === 'tiktok') return 'TikTok takes videos only. Boost a published post there instead.'
  if (platform === 'x')
    return 'X shows no ad of its own with a headline and image. Boost a published post there instead.'
  return null
}

/** They are offered for whoever sets no age. */
const ALL_AGES = { ageMin: 18, ageMax: 65 }

export const audienceLimit = (
  platform: string,
  { ageMin, ageMax }: { ageMin: number; ageMax: number },
): string | null =>
  platform === 'linkedin' && (ageMin !== ALL_AGES.ageMin || ageMax !== ALL_AGES.ageMax)
    ? 'LinkedIn can’t limit ads by age. Choose 18 to 65, for everyone.'
    : null

/** The least that a network takes for a day, in whole cents of whatever currency. */
const LEAST_DAILY_CENTS = new Map([['tiktok', 2000]])

export const leastDailyCents = (platform: string, ofAccount = 0): number =>
  Math.max(ofAccount, LEAST_DAILY_CENTS.get(platform) ?? 100)

export const budgetLimit = (platform: string, least: string) =>
  `${socialPlatformName(platform)} takes no less than ${least} a day.`
