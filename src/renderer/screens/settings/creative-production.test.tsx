import type { CreativePolicy } from '@quorvane/operating-contracts'
import { screen, waitFor } from '@testing-library/react'
import { expect, it } from 'vitest'
import type { ApiInputs } from '../../lib/api.ts'
import { refusal } from '../../testing/api-stub.ts'
import { renderScreen } from '../../testing/render-screen.tsx'
import { CreativeProduction } from './CreativeProduction.tsx'

/**
 * Without a daily limit, which this mode accepts. Switching to a task allowance is what makes the
 * form ask for more.
 */
const POLICY: CreativePolicy = {
  version: 1,
  revision: 4,
  mode: 'per_generation',
  paused: false,
  defaultTaskLimitCents: 2000,
  dailyLimitCents: null,
  maxAttempts: 6,
}
const save = () => screen.getByRole('button', { name: 'Save creative settings' })

it('saves what the limits allow, and still says so once the settings were read again', async () => {
  let policy = POLICY
  const { user, called } = renderScreen(<CreativeProduction />, {
    getCreativePolicy: () => policy,
    setCreativePolicy: ({ policy: sent }: ApiInputs['setCreativePolicy']) => {
      policy = { ...sent, revision: policy.revision + 1 }
      return policy
    },
  })
  // The task limit already stands at 2000 cents; it is the missing daily limit that keeps saving
  // shut. Typing 20 dollars supplies 2000 cents and opens it.
  await user.click(await screen.findByRole('radio', { name: /Approved task allowance/ }))
  expect(screen.getByRole('alert')).toHaveTextContent('Set a positive task limit')
  expect(save()).toBeDisabled()
  await user.type(screen.getByLabelText('Daily limit, USD'), '20')
  await user.click(save())
  expect(await screen.findByText('Creative settings saved.')).toBeVisible()
  // The button goes inactive once the settings read again equal the form. Waiting for that shows
  // that the new reading doesn't wipe out the message.
  await expect.poll(save).toHaveAttribute('aria-disabled', 'true')
  expect(screen.getByText('Creative settings saved.')).toBeVisible()
  expect(called('setCreativePolicy')).toMatchObject([
    { input: { expectedRevision: 4, policy: { mode: 'bounded_task', dailyLimitCents: 2000 } } },
  ])
})

it('shows what another window saved beside the founder’s own, and saves over it when they say so', async () => {
  let policy = POLICY
  const { user, called } = renderScreen(<CreativeProduction />, {
    getCreativePolicy: () => policy,
    setCreativePolicy: ({ expectedRevision, policy: sent }: ApiInputs['setCreativePolicy']) => {
      // Acts as the other window: it moves the stored policy to revision 5 with a daily limit of
      // 3000 and then refuses the save that still expects 4.
      if (expectedRevision === 4) {
        policy = { ...POLICY, revision: 5, dailyLimitCents: 3000 }
        throw refusal('CONFLICT', 'This changed since you opened it.')
      }
      policy = { ...sent, revision: 6 }
      return policy
    },
  })
  await user.click(await screen.findByRole('checkbox', { name: /Pause new spending/ }))
  await user.click(save())
  await user.click(await screen.findByRole('button', { name: 'Compare' }))
  // The stored value comes first and the founder's own second: not paused there, paused here.
  // Saving stays shut until one is kept.
  expect(screen.getByRole('region', { name: 'Comparison' })).toHaveTextContent(/− No \+ Yes/)
  expect(save()).toBeDisabled()
  await user.click(screen.getByRole('button', { name: 'Keep mine' }))
  await user.click(save())
  expect(await screen.findByText('Creative settings saved.')).toBeVisible()
  // Keeping one's own applies to the edited field alone. The second save carries the pause from
  // here, the 3000 from the other window and revision 5, so nothing saved there is lost.
  expect(called('setCreativePolicy')[1]).toMatchObject({
    input: { expectedRevision: 5, policy: { paused: true, dailyLimitCents: 3000 } },
  })
})

it('goes on from settings that were saved although the answer got lost', async () => {
  let policy = POLICY
  let isLost = true
  const { user, called } = renderScreen(<CreativeProduction />, {
    getCreativePolicy: () => policy,
    setCreativePolicy: ({ policy: sent }: ApiInputs['setCreativePolicy']) => {
      // Stores before it throws, so the change is made at revision 5 although the screen hears of
      // a failure.
      policy = { ...sent, revision: policy.revision + 1 }
      if (isLost) throw new Error('The line went dead.')
      return policy
    },
  })
  const paused = await screen.findByRole('checkbox', { name: /Pause new spending/ })
  await user.click(paused)
  await user.click(save())
  // The second reading finds what was sent already in place, so no error remains and there is
  // nothing left to save.
  await waitFor(() => {
    expect(called('getCreativePolicy')).toHaveLength(2)
    expect(screen.queryByRole('alert')).toBeNull()
    expect(save()).toHaveAttribute('aria-disabled', 'true')
  })
  expect(paused).toBeChecked()
  isLost = false
  await user.click(paused)
  await user.click(save())
  expect(await screen.findByText('Creative settings saved.')).toBeVisible()
  // Expecting 4 here would mean that the form had not taken over the revision from the second
  // reading.
  expect(called('setCreativePolicy')[1]).toMatchObject({
    input: { expectedRevision: 5, policy: { paused: false } },
  })
})
