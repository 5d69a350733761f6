import type { CreativePolicy } from '@quorvane/operating-contracts'
import { screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import type { ApiInputs } from '../../lib/api.ts'
import { renderScreen } from '../../testing/render-screen.tsx'
import { CreativeProduction } from './CreativeProduction.tsx'

it('saves what the limits allow, and still says so once the settings were read again', async () => {
  let policy: CreativePolicy = {
    version: 1,
    revision: 4,
    mode: 'per_generation',
    paused: false,
    defaultTaskLimitCents: 2000,
    dailyLimitCents: null,
    maxAttempts: 6,
  }
  const { user, called } = renderScreen(<CreativeProduction />, {
    getCreativePolicy: () => policy,
    setCreativePolicy: ({ policy: sent }: ApiInputs['setCreativePolicy']) => {
      policy = { ...sent, revision: policy.revision + 1 }
      return policy
    },
  })
  const save = () => screen.getByRole('button', { name: 'Save creative settings' })
  await user.click(await screen.findByRole('radio', { name: /Approved task allowance/ }))
  expect(screen.getByRole('alert')).toHaveTextContent('Set a positive task limit')
  expect(save()).toBeDisabled()
  await user.type(screen.getByLabelText('Daily limit, USD'), '20')
  await user.click(save())
  expect(await screen.findByText('Creative settings saved.')).toBeVisible()
  await expect.poll(save).toHaveAttribute('aria-disabled', 'true')
  expect(screen.getByText('Creative settings saved.')).toBeVisible()
  expect(called('setCreativePolicy')).toMatchObject([
    { input: { expectedRevision: 4, policy: { mode: 'bounded_task', dailyLimitCents: 2000 } } },
  ])
})
