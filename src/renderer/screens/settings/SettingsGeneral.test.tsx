import { screen, waitFor } from '@testing-library/react'
import { expect, test } from 'vitest'
import { refusal } from '../../testing/api-stub.ts'
import { renderScreen } from '../../testing/render-screen.tsx'
import { SettingsGeneral } from './SettingsGeneral.tsx'

test('the founder moves the clock that schedules follow, and hears when that failed', async () => {
  let timezone = 'Europe/Copenhagen'
  let refuses = false
  const { user } = renderScreen(<SettingsGeneral />, {
    getAccountSettings: () => ({ timezone }),
    updateAccountTimezone: input => {
      if (refuses) throw refusal('BAD_REQUEST', 'Not now.')
      timezone = input.timezone
      return null as never
    },
  })
  const zone = await screen.findByRole('combobox', { name: 'Time zone' })
  await waitFor(() => expect(zone).toHaveTextContent('Copenhagen'))
  await user.click(zone)
  await user.click(screen.getByRole('option', { name: /^Los Angeles/ }))
  await waitFor(() => expect(zone).toHaveTextContent('Los Angeles'))
  expect(timezone).toBe('America/Los_Angeles')
  refuses = true
  await user.click(zone)
  await user.click(screen.getByRole('option', { name: /^UTC/ }))
  expect(await screen.findByText('Not now.')).toBeVisible()
  expect(zone).toHaveTextContent('Los Angeles')
})
