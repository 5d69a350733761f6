/*
 * Checks three pure functions of the ad form: which issues block each mode, how typed countries
 * are read, and which proposal comes out. All cases start from one complete form and change only
 * what they are about.
 */
import { expect, it } from 'vitest'
import { type AdForm, type AdMode, adFormIssues, emptyAdForm, parseCountries, toAdDraft } from './ad-form.ts'

/**
 * The spaces around the headline are deliberate: the launch proposal below must come out trimmed.
 */
const ready: AdForm = {
  ...emptyAdForm,
  accountId: 'li',
  adAccountId: 'card',
  dailyCents: 1500,
  endDay: '2026-03-12',
  headline: ' Berths by phone? ',
  body: 'Not any more.',
  linkUrl: 'https://havn.example',
  mediaId: 'image-1',
}

// Each change is spread over the ready form, and toEqual also fixes the order of the messages. The
// saved audience row passes despite a wrong country and reversed ages, because a launch ignores
// both then; a boost doesn't.
it.each<[string, AdMode, Partial<AdForm>, string[]]>([
  ['a whole launch', 'launch', {}, []],
  [
    'a fresh launch',
    'launch',
    emptyAdForm,
    [
      'Choose an account.',
      'Choose an ad account.',
      'Set a daily budget.',
      'Choose an end date.',
      'Write a headline.',
      'Write the ad’s text.',
      'Give the ad a link.',
      'Choose an image.',
    ],
  ],
  ['no country', 'boost', { countries: ' ' }, ['Name at least one country.']],
  ['a wrong country', 'boost', { countries: 'usa fr' }, ['“usa” is not a two-letter country code.']],
  ['ages turned round', 'launch', { ageMin: 50, ageMax: 40 }, ['The youngest age is above the oldest.']],
  ['a saved audience', 'launch', { audienceId: 'a', countries: 'usa', ageMin: 65, ageMax: 13 }, []],
  [
    'a boost, which has no saved one',
    'boost',
    { audienceId: 'a', countries: '' },
    ['Name at least one country.'],
  ],
  ['no budget', 'budget', { ...emptyAdForm, dailyCents: 0 }, ['Set a daily budget.']],
  ['a resumed ad', 'resume', emptyAdForm, []],
])('names what blocks %s', (_what, mode, change, issues) =>
  expect(adFormIssues({ ...ready, ...change }, mode)).toEqual(issues),
)

// "us" and "US" merge into one, the line break separates like a comma, and rejected pieces keep
// their typed spelling.
it('reads countries as they are typed', () =>
  expect(parseCountries('us, ca US\nusa,c')).toEqual({ countries: ['US', 'CA'], invalid: ['usa', 'c'] }))

it('turns into the proposal of its mode', () => {
  const reach = { kind: 'reach', countries: ['US'], ageMin: 18, ageMax: 65 }
  // The end of 12 March in New York, which is four hours behind UTC on that date.
  const endsAt = '2026-03-13T04:00:00.000Z'
  const zone = 'America/New_York'
  const launch = (change: Partial<AdForm> = {}) =>
    toAdDraft({ ...ready, ...change }, { mode: 'launch', audienceName: 'Skippers' }, zone)
  expect(launch()).toMatchObject({ op: 'launch', headline: 'Berths by phone?', endsAt, audience: reach })
  expect(launch({ audienceId: 'a' })).toMatchObject({
    audience: { kind: 'saved', audienceId: 'a', name: 'Skippers' },
  })
  // toEqual allows no extra fields, so this also proves that a boost drops the saved audience and
  // the headline, text and link.
  expect(toAdDraft({ ...ready, audienceId: 'a' }, { mode: 'boost', postId: 'p' }, zone)).toEqual({
    op: 'boost',
    accountId: 'li',
    adAccountId: 'card',
    dailyBudgetCents: 1500,
    endsAt,
    postId: 'p',
    goal: 'engagement',
    audience: reach,
  })
  // A budget change carries nothing but the ad and the amount, even from a full form.
  expect(toAdDraft(ready, { mode: 'budget', adId: 'ad' }, zone)).toEqual({
    op: 'budget',
    adId: 'ad',
    dailyBudgetCents: 1500,
  })
})
