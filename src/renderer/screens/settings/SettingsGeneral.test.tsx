import { screen, waitFor, within } from '@testing-library/react'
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

test('a workspace is deleted only after its word was typed, and a refusal keeps the question open', async () => {
  let refuses = true
  const { user, called } = renderScreen(<SettingsGeneral />, {
    getAccountSettings: { timezone: 'UTC' },
    deleteWorkspace: () => {
      if (refuses) throw refusal('INTERNAL_SERVER_ERROR', 'The disk is full.')
      return null as never
    },
  })
  await user.click(await screen.findByRole('button', { name: 'Delete workspace' }))
  const dialog = within(screen.getByRole('dialog'))
  const confirm = dialog.getByRole('button', { name: 'Delete workspace' })
  await user.keyboard('Delete{Enter}')
  expect(confirm).toBeDisabled()
  expect(called('deleteWorkspace')).toEqual([])

  await user.clear(dialog.getByRole('textbox'))
  await user.keyboard('delete{Enter}')
  expect(await dialog.findByRole('alert')).toHaveTextContent('The disk is full.')
  refuses = false
  await user.click(confirm)
  await waitFor(() => expect(called('listWorkspaces').length).toBeGreaterThan(1))
  expect(called('deleteWorkspace').at(-1)?.input).toEqual({ workspaceSlug: 'northwind' })
})
