// What the ad composer edits, what is still missing in it, and the proposal that it turns into.
import {
  type AdCallToAction,
  type AdDraft,
  type AdGoal,
  endsAtFor,
  type LaunchDraft,
  lastDayOf,
} from '@quorvane/operating-contracts'

/** Offered for either end of the range. */
export const AD_AGES = [13, 16, 18, 21, 25, 30, 35, 40, 45, 50, 55, 60, 65]

/**
 * Holds what the inputs hold, so it may be incomplete: empty strings and null stand for what isn't
 * chosen yet. adFormIssues decides whether it is enough for a mode.
 */
export interface AdForm {
  accountId: string
  adAccountId: string
  goal: AdGoal
  dailyCents: number | null
  /** The last day on which the ad runs. */
  endDay: string
  /** As typed. */
  countries: string
  ageMin: number
  ageMax: number
  /** A saved audience in place of countries and ages. */
  audienceId: string | null
  headline: string
  body: string
  linkUrl: string
  callToAction: AdCallToAction
  mediaId: string | null
  missionId: string | null
}

export const emptyAdForm: AdForm = {
  accountId: '',
  adAccountId: '',
  goal: 'engagement',
  dailyCents: null,
  endDay: '',
  countries: 'US',
  ageMin: 18,
  ageMax: 65,
  audienceId: null,
  headline: '',
  body: '',
  linkUrl: '',
  callToAction: 'LEARN_MORE',
  mediaId: null,
  missionId: null,
}

/** As a new ad that begins with another one. */
export function adFormOf(
  { op: _, endsAt, dailyBudgetCents, audience, ...draft }: LaunchDraft,
  zone: string,
): AdForm {
  // A saved audience has no countries or ages. Spreading null adds nothing, so the defaults US and
  // 18 to 65 stay in the form, ready if the saved audience is taken away.
  const reach = audience.kind === 'reach' ? audience : null
  return {
    ...emptyAdForm,
    ...draft,
    dailyCents: dailyBudgetCents,
    endDay: lastDayOf(endsAt, zone),
    ...(reach && { countries: reach.countries.join(', '), ageMin: reach.ageMin, ageMax: reach.ageMax }),
    audienceId: audience.kind === 'saved' ? audience.audienceId : null,
  }
}

export type AdMode = AdDraft['op']

/**
 * Splits at commas and white space, in any number. "de, FR de" gives DE and FR, while "de;fr" is
 * one invalid piece because a semicolon doesn't separate.
 */
export function parseCountries(text: string): { countries: string[]; invalid: string[] } {
  const pieces = text.split(/[\s,]+/).filter(Boolean)
  // Checks the shape only: any two letters from A to Z pass, whether or not such a country exists.
  const isCountry = (piece: string) => /^[A-Z]{2}$/.test(piece.toUpperCase())
  return {
    countries: [...new Set(pieces.filter(isCountry).map(piece => piece.toUpperCase()))],
    invalid: pieces.filter(piece => !isCountry(piece)),
  }
}

/**
 * A wrong code is reported by itself, without the request to name a country: "usa" alone gives one
 * message, an empty field the other. Equal ages are allowed.
 */
function audienceIssues({ countries: text, ageMin, ageMax }: AdForm): string[] {
  const { countries, invalid } = parseCountries(text)
  return [
    ...invalid.map(piece => `“${piece}” is not a two-letter country code.`),
    ...(invalid.length || countries.length ? [] : ['Name at least one country.']),
    ...(ageMin > ageMax ? ['The youngest age is above the oldest.'] : []),
  ]
}

/** Everything that blocks the proposal, in the order of the form. */
export function adFormIssues(form: AdForm, mode: AdMode): string[] {
  // Resuming takes nothing from the form, so even an empty one passes.
  if (mode === 'resume') return []
  const missing = (is: boolean, words: string) => (is ? [words] : [])
  // Catches null and 0 alike.
  const budget = missing(!form.dailyCents, 'Set a daily budget.')
  if (mode === 'budget') return budget
  // Only a launch needs its own text, link and image; a boost promotes a post that has them. The
  // audience comes last and is skipped just for a launch with a saved one.
  return [
    ...missing(!form.accountId, 'Choose an account.'),
    ...missing(!form.adAccountId, 'Choose an ad account.'),
    ...budget,
    ...missing(!form.endDay, 'Choose an end date.'),
    ...(mode === 'launch'
      ? [
          ...missing(!form.headline.trim(), 'Write a headline.'),
          ...missing(!form.body.trim(), 'Write the ad’s text.'),
          ...missing(!form.linkUrl.trim(), 'Give the ad a link.'),
          ...missing(!form.mediaId, 'Choose an image.'),
        ]
      : []),
    ...(mode === 'launch' && form.audienceId ? [] : audienceIssues(form)),
  ]
}

/**
 * Carries what the form doesn't know: the ad or post that the proposal is about, or the name of
 * the saved audience. The mode tells toAdDraft which of these is there.
 */
export type AdTarget =
  | { mode: 'resume'; adId: string }
  | { mode: 'budget'; adId: string }
  | { mode: 'boost'; postId: string }
  | { mode: 'launch'; audienceName: string | undefined }

/** Of a form without issues. */
export function toAdDraft(form: AdForm, target: AdTarget, zone: string): AdDraft {
  // The fallback only satisfies the type. adFormIssues refuses a missing budget in every mode that
  // sends one, so call it first.
  const dailyBudgetCents = form.dailyCents ?? 0
  if (target.mode === 'resume') return { op: 'resume', adId: target.adId }
  if (target.mode === 'budget') return { op: 'budget', adId: target.adId, dailyBudgetCents }
  const { accountId, adAccountId, goal, ageMin, ageMax, audienceId, callToAction, missionId } = form
  // Invalid pieces are dropped silently here, which is another reason to check for issues
  // beforehand.
  const reach = {
    kind: 'reach' as const,
    countries: parseCountries(form.countries).countries,
    ageMin,
    ageMax,
  }
  // The form keeps a calendar day and the proposal a moment, so the zone matters: 2026-03-12 in
  // New York ends at 2026-03-13T04:00Z.
  const common = { accountId, adAccountId, dailyBudgetCents, endsAt: endsAtFor(form.endDay, zone) }
  // A boost always goes by countries and ages, even if the form still holds an audienceId.
  if (target.mode === 'boost') return { op: 'boost', ...common, postId: target.postId, goal, audience: reach }
  // Without a known name, a saved audience is called by its id.
  return {
    op: 'launch',
    ...common,
    headline: form.headline.trim(),
    body: form.body.trim(),
    linkUrl: form.linkUrl.trim(),
    callToAction,
    mediaId: form.mediaId ?? '',
    audience: audienceId ? { kind: 'saved', audienceId, name: target.audienceName ?? audienceId } : reach,
    missionId,
  }
}
