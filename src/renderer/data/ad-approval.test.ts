/*
 * Checks how a stored ad payload becomes the title and labelled lines of an approval, from a full
 * boost down to an unknown operation, which yields null. Lines are compared as a record of label
 * to value, so their order goes unchecked.
 */
import { expect, it } from 'vitest'
import { adApproval } from './ad-approval.ts'

const lines = (payload: Record<string, unknown>) =>
  Object.fromEntries(adApproval(payload)!.lines.map(({ label, value }) => [label, value]))

it('shows what an approval runs, line by line', () => {
  const payload = {
    intent: {
      op: 'boost',
      postId: 'post-1',
      dailyBudgetCents: 1500,
      audience: { kind: 'reach', countries: ['US', 'CA'], ageMin: 18, ageMax: 65 },
    },
    labels: { platform: 'instagram', creative: 'Ahoy', account: '@havn', adAccount: '' },
    maxSpendCents: 4500,
    currency: 'EUR',
    reason: 'It works.',
  }
  expect(adApproval(payload)).toMatchObject({
    title: 'Boost a post on Instagram',
    reason: 'It works.',
    postId: 'post-1',
  })
  expect(lines(payload)).toEqual({
    Creative: 'Ahoy',
    Account: '@havn',
    Audience: 'US, CA · ages 18–65',
    'Daily budget': '€15.00',
    'Maximum spend': '€45.00',
  })
  // Without a currency on the payload or its intent no amount can be written out, so the budget
  // line drops out instead of showing a bare number.
  expect(lines({ ...payload, currency: undefined })).not.toHaveProperty('Daily budget')
})

it('shows a new budget beside the present one, and nothing it does not know', () => {
  const ad = { dailyBudgetCents: 1000, audience: { kind: 'saved', name: 'Skippers' } }
  // The intent's 2000 cents are the new budget and the ad's 1000 the present one; the audience
  // comes from the ad because the intent has none.
  expect(lines({ intent: { op: 'budget', dailyBudgetCents: 2000 }, ad, currency: 'USD' })).toEqual({
    Audience: 'Skippers',
    'Daily budget': '$20.00',
    'Daily budget now': '$10.00',
  })
  expect(adApproval({ intent: { op: 'pause' } })).toMatchObject({ title: 'Pause an ad', lines: [] })
  expect(adApproval({ intent: { op: 'burn' } })).toBeNull()
})
