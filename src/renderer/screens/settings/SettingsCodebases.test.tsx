import type { CodebaseListing } from '@shared/codebases.ts'
import { screen, within } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { refusal } from '../../testing/api-stub.ts'
import { stubDesktop } from '../../testing/desktop-stub.ts'
import { renderScreen, WORKSPACE } from '../../testing/render-screen.tsx'
import { SettingsCodebases } from './SettingsCodebases.tsx'

/** A server with this list of working folders. */
const listOf = (workingDirectories: string[]) => ({
  getWorkspace: () => ({ ...WORKSPACE, workingDirectories }),
  changeWorkingDirectories({ change, folder }: { change: string; folder: string }) {
    if (!folder.startsWith('/')) throw refusal('BAD_REQUEST', 'Give the folder’s whole path.')
    const others = workingDirectories.filter(other => other !== folder)
    workingDirectories =
      change === 'prefer' ? [folder, ...others] : change === 'add' ? [...others, folder] : others
    return null as never
  },
})
const paths = () => screen.getAllByRole('listitem').map(row => within(row).getByText(/^\//).textContent)

test('in a browser, folders are written, reordered and removed', async () => {
  delete window.desktop
  const { user } = renderScreen(<SettingsCodebases />, listOf(['/code/shop', '/code/api']))
  await user.click(await screen.findByRole('button', { name: 'Make default: /code/api' }))
  await screen.findByRole('button', { name: 'Make default: /code/shop' })
  expect(paths()).toEqual(['/code/api', '/code/shop'])

  const path = screen.getByRole('textbox', { name: 'Add a folder' })
  await user.type(path, 'letters{Enter}')
  expect(await screen.findByRole('alert')).toHaveTextContent('whole path')
  expect(path).toHaveValue('letters')
  await user.clear(path)
  await user.type(path, '/code/letters{Enter}')
  await screen.findByText('/code/letters')
  expect(path).toHaveValue('')

  await user.click(screen.getByRole('button', { name: 'Remove /code/api' }))
  await screen.findByRole('button', { name: 'Make default: /code/letters' })
  expect(paths()).toEqual(['/code/shop', '/code/letters'])
  expect(screen.getByText(/Open the desktop application/)).toBeVisible()
})

test('on the device, the system’s dialog chooses folders and codebases', async () => {
  const shop: CodebaseListing = {
    id: 'shop',
    name: 'shop',
    path: '/code/shop',
    addedAt: '2026-03-01T00:00:00.000Z',
    exists: false,
    themeSources: [],
  }
  const registry: CodebaseListing[] = []
  const removeCodebase = vi.fn(async () => {
    registry.pop()
    return true as const
  })
  stubDesktop({
    company: {
      chooseWorkingDirectory: async () => '/code/new',
      codebases: async () => [...registry],
      addCodebase: async () => ({ ok: registry.push(shop) > 0, refs: [shop] }),
      removeCodebase,
    },
  })
  const { user } = renderScreen(<SettingsCodebases />, listOf([]))
  await user.click(await screen.findByRole('button', { name: 'Add folder…' }))
  await screen.findByText('/code/new')
  await user.click(screen.getByRole('button', { name: 'Add codebase…' }))
  expect(await screen.findByText('Missing')).toBeVisible()
  expect(screen.getByRole('button', { name: 'Add files…' })).toBeDisabled()

  await user.click(screen.getByRole('button', { name: 'Remove shop' }))
  expect(removeCodebase).not.toHaveBeenCalled()
  await user.click(within(screen.getByRole('dialog')).getByRole('button', { name: 'Remove' }))
  await screen.findByText(/takes your product’s look/)
  expect(removeCodebase).toHaveBeenCalledWith('northwind', 'shop')
})
