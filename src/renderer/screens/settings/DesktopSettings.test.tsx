import type { UpdateState } from '@shared/updates.ts'
import { act, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test, vi } from 'vitest'
import { stubDesktop } from '../../testing/desktop-stub.ts'
import { DesktopSettings } from './DesktopSettings.tsx'

const build = { version: '1.2.0', supported: true }

test.each<[UpdateState, button: string, call: 'check' | 'download' | 'install']>([
  [{ status: 'idle' }, 'Check for updates', 'check'],
  [{ status: 'error', message: 'No feed.' }, 'Check for updates', 'check'],
  [{ status: 'available', nextVersion: '1.3.0' }, 'Download', 'download'],
  [{ status: 'downloaded', nextVersion: '1.3.0' }, 'Install and restart', 'install'],
])('an update that is %j offers "%s", and a refusal is shown', async (state, button, call) => {
  const refuse = vi.fn(async () => {
    throw new Error(`Error invoking remote method 'updates:${call}': Error: Finish your work first.`)
  })
  const { push } = stubDesktop({
    updates: { status: async () => ({ status: 'idle', ...build }), [call]: refuse },
    device: { settings: async () => ({ keepAwake: true }) },
  })
  render(<DesktopSettings />)
  expect(await screen.findByText('Quorvane 1.2.0')).toBeVisible()
  act(() => push('updates:onChanged', state))
  await userEvent.click(screen.getByRole('button', { name: button }))
  expect(await screen.findByText('Finish your work first.')).toBeVisible()
  expect(refuse).toHaveBeenCalledOnce()
})

test('says whether agents can work on this device, as that changes', async () => {
  const { push } = stubDesktop({ runner: { status: async () => ({ status: 'disconnected', busy: false }) } })
  render(<DesktopSettings />)
  expect(await screen.findByText(/^Not connected/)).toBeVisible()
  act(() => push('runner:onStatus', { status: 'connected' }))
  expect(screen.getByText('Connected: agents can work here.')).toBeVisible()
})
