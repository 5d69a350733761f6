import type { AdCeiling } from '@quorvane/operating-contracts'
import { screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { refusal } from '../../testing/api-stub.ts'
import { renderScreen } from '../../testing/render-screen.tsx'
import { AdSpend } from './AdSpend.tsx'

const ceiling: AdCeiling = {
  currency: 'EUR',
  ceilingCents: 30_000,
  spentCents: 6180,
  committedCents: 3600,
  leftCents: 20_220,
  revision: 4,
}
const amount = () => screen.findByRole('spinbutton', { name: 'Monthly ceiling' })
const save = () => screen.getByRole('button', { name: 'Save' })

test('sets the ceiling in whole cents against the one on screen', async () => {
  let now = ceiling
  const { user, called } = renderScreen(<AdSpend />, {
    getAdCeiling: () => now,
    setAdCeiling: () => {
      now = { ...now, ceilingCents: 19_999, revision: 5 }
      return now
    },
  })
  const field = await amount()
  expect(screen.getByText('€202.20')).toBeVisible()
  expect(save()).toBeDisabled()
  await user.clear(field)
  expect(save()).toBeDisabled()
  await user.type(field, '199.99{Enter}')
  await expect.poll(() => save()).toBeDisabled()
  expect(called('setAdCeiling')).toMatchObject([
    { input: { input: { amountCents: 19_999, currency: 'EUR', expectedRevision: 4 } } },
  ])
})

test.each([
  ['the first ceiling is set in the currency of the ad that asks for it', 0, 'EUR'],
  ['a ceiling that is set keeps its currency', 100, 'USD'],
])('%s', async (_, ceilingCents, currency) => {
  const now = { ...ceiling, currency: 'USD', ceilingCents }
  const route = '/settings/ad-spend?currency=EUR'
  const { user, called } = renderScreen(<AdSpend />, { getAdCeiling: now, setAdCeiling: now }, { route })
  await user.clear(await amount())
  await user.type(await amount(), '50')
  await user.click(save())
  expect(called('setAdCeiling')).toMatchObject([{ input: { input: { amountCents: 5000, currency } } }])
})

test('a ceiling that changed elsewhere is shown before it can be replaced', async () => {
  let now = ceiling
  const { user, called } = renderScreen(<AdSpend />, {
    getAdCeiling: () => now,
    setAdCeiling: () => {
      if (now.revision > 4) return now
      now = { ...now, ceilingCents: 50_000, revision: 5 }
      throw refusal('CONFLICT', 'This changed since you opened it.')
    },
  })
  const field = await amount()
  await user.clear(field)
  await user.type(field, '100')
  await user.click(save())
  expect(await screen.findByRole('alert')).toHaveTextContent('This changed since you opened it.')
  expect(await screen.findByText(/It was set to €500.00 meanwhile/)).toBeVisible()
  expect(field).toHaveValue('100.00')
  await user.click(save())
  expect(called('setAdCeiling')[1]).toMatchObject({
    input: { input: { amountCents: 10_000, expectedRevision: 5 } },
  })
})
