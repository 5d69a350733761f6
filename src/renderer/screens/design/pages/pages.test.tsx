import { screen, waitFor } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { pageEntry } from '../../../testing/records.ts'
import { openDesign, projectNamed } from '../testing.tsx'
import { pageMenu } from './page-entries.ts'
import { wheelSteps, wheelZoom } from './page-zoom.ts'

const pair = (name: string) => {
  const colorModes = { light: `${name}-light`, dark: `${name}-dark` }
  return [pageEntry(colorModes.light, { name, colorModes }), pageEntry(colorModes.dark, { name, colorModes })]
}

test('lists a named page once, and keeps to the mode that is shown', () => {
  const page = { id: 'flow', name: 'Flow' }
  const [light, dark] = pair('Home')
  const [settings, darkSettings] = pair('Settings')
  const pages = [
    { ...light!, page },
    { ...dark!, page },
    pageEntry('third', { page, updatedAt: '2026-01-02T00:00:00Z' }),
    settings!,
    darkSettings!,
    pageEntry('new', { updatedAt: '2026-02-01T00:00:00Z' }),
  ]
  expect(pageMenu(pages, darkSettings!)).toMatchObject([
    { name: 'new', memberId: 'new' },
    { name: 'Flow', screens: 2, variant: null, isCurrent: false },
    { memberId: 'Settings-dark', variant: 'dark', isCurrent: true },
  ])
})

test('zooms by the wheel within its limits', () => {
  expect([wheelZoom(1, 100), wheelZoom(1, -100), wheelZoom(0.3, 100)]).toEqual([0.37, 2, 0.25])
  expect(wheelSteps({ deltaX: 0, deltaY: 8, ctrlKey: false, shiftKey: true })).toEqual({ x: 8, y: 0 })
})

const version = (n: number, active = false) => ({
  n,
  at: '2026-01-01T10:00:00Z',
  instruction: `Change ${n}`,
  receipt: '',
  contentHash: `${n}`,
  active,
})

test('names, deletes and restores pages, and says why not', async () => {
  const addPage = vi.fn(async () => ({ ok: false as const, error: 'Finish the draft.' }))
  const deletePage = vi.fn(async () => ({ ok: true as const }))
  const restoreProject = vi.fn(async () => ({ ok: true as const }))
  const project = projectNamed('set-a', { origin: 'import', headCheckpoint: 7 })
  const { user } = openDesign({
    snapshot: { projects: [project], pages: { 'set-a': [pageEntry('screen-a', { name: 'Home' })] } },
    studio: { addPage, deletePage, restoreProject, versions: async () => [version(3), version(7, true)] },
  })
  await user.click(await screen.findByRole('button', { name: /Home · 1/ }))
  await user.click(screen.getByRole('button', { name: 'New blank page' }))
  await user.keyboard('About{Enter}')
  expect(await screen.findByText('Finish the draft.')).toBeVisible()
  expect(screen.getByRole('textbox', { name: 'Page name' })).toHaveValue('About')
  await user.keyboard('{Escape}')
  await user.click(screen.getByRole('button', { name: 'Delete Home' }))
  expect(deletePage).not.toHaveBeenCalled()
  await user.click(screen.getByRole('button', { name: 'Delete Home' }))
  await waitFor(() => expect(deletePage).toHaveBeenCalledWith('set-a', 'screen-a'))

  await user.click(screen.getByRole('button', { name: 'History' }))
  await user.click(await screen.findByRole('button', { name: 'Make current' }))
  expect(restoreProject).toHaveBeenCalledWith('set-a', 3)
})

test('says why a page couldn’t be renamed, and keeps its new name', async () => {
  const renamePage = async () => {
    throw new Error('ENOSPC: no space left on device, write')
  }
  const pages = { 'set-a': [pageEntry('screen-a', { name: 'Home' })] }
  const { user } = openDesign({
    snapshot: { projects: [projectNamed('set-a', { origin: 'import' })], pages },
    studio: { renamePage },
  })
  await user.click(await screen.findByRole('button', { name: /Home · 1/ }))
  await user.click(screen.getByRole('button', { name: 'Rename Home' }))
  await user.keyboard('Start{Enter}')
  expect(await screen.findByText(/^The disk is full\./)).toBeVisible()
  expect(screen.getByRole('textbox', { name: 'Page name' })).toHaveValue('Start')
})

test('a blank page has no versions of its own, whatever the project’s others have', async () => {
  const designed = pageEntry('screen-a', { name: 'Home' })
  const blank = pageEntry('screen-b', { name: 'About', projectionKind: 'empty-page' })
  const { user } = openDesign({
    snapshot: {
      projects: [projectNamed('set-a', { origin: 'import', headCheckpoint: 3 })],
      pages: { 'set-a': [blank, designed] },
    },
    studio: { versions: async (_, pageId) => (pageId === blank.id ? [] : [version(3, true)]) },
  })
  await user.click(await screen.findByRole('button', { name: 'History' }))
  expect(await screen.findByText('Page versions · About')).toBeVisible()
  expect(screen.getByText('No accepted checkpoints yet')).toBeVisible()
})

test.each([
  ['named pages', { page: { id: 'flow', name: 'Flow' } }, 'Page versions · Flow'],
  ['one canvas, where no page is chosen', {}, 'Project versions'],
])('every version of a project has a way back, in one with %s', async (_, more, first) => {
  const restoreProject = vi.fn(async () => ({ ok: true as const }))
  const all = [{ ...version(2), changes: 'Cart', removes: 'Rules' }, version(5, true)]
  const { user } = openDesign({
    snapshot: {
      projects: [projectNamed('set-a', { headCheckpoint: 5 })],
      pages: { 'set-a': [pageEntry('screen-a', more)] },
    },
    studio: { restoreProject, versions: async (_, pageId) => (pageId ? [version(5, true)] : all) },
  })
  await user.click(await screen.findByRole('button', { name: 'History' }))
  expect(await screen.findByText(first)).toBeVisible()
  const whole = screen.queryByRole('button', { name: 'Whole project' })
  if (whole) await user.click(whole)
  expect(await screen.findByText('Changes Cart')).toBeVisible()
  expect(screen.getByText('Removes Rules')).toBeVisible()
  await user.click(screen.getByRole('button', { name: 'Make current' }))
  expect(restoreProject).toHaveBeenCalledWith('set-a', 2)
})

test('leads back from a draft to the version that the project stands at', async () => {
  const restoreProject = vi.fn(async () => ({ ok: true as const }))
  const draft = {
    status: 'recoverable' as const,
    startedAt: '',
    instruction: 'Blue',
    lastErrorStage: 'cancelled',
  }
  const { user } = openDesign({
    // The page is as it was at 3; another page changed since.
    snapshot: {
      projects: [projectNamed('set-a', { draft, headCheckpoint: 5 })],
      pages: { 'set-a': [pageEntry('screen-a')] },
    },
    studio: { restoreProject, versions: async () => [version(3, true)] },
  })
  await user.click(await screen.findByRole('button', { name: 'History' }))
  await user.click(await screen.findByRole('button', { name: 'Return to this version' }))
  expect(restoreProject).toHaveBeenCalledWith('set-a', 5)
})

test('a refused restore is not told of the project that opens next', async () => {
  const restoreProject = vi.fn(async () => ({ ok: false as const, error: 'Finish the draft.' }))
  const page = pageEntry('screen-a')
  const { user } = openDesign({
    snapshot: {
      projects: ['set-a', 'set-b'].map(id => projectNamed(id, { headCheckpoint: 7 })),
      pages: { 'set-a': [page], 'set-b': [page] },
    },
    studio: { restoreProject, versions: async () => [version(3), version(7, true)] },
  })
  await user.click(await screen.findByRole('button', { name: 'History' }))
  await user.click(await screen.findByRole('button', { name: 'Make current' }))
  expect(await screen.findByText('Finish the draft.')).toBeVisible()
  await user.click(screen.getByRole('combobox', { name: 'Project' }))
  await user.click(await screen.findByRole('option', { name: 'set-b' }))
  await waitFor(() => expect(screen.getByRole('combobox', { name: 'Project' })).toHaveTextContent('set-b'))
  expect(screen.queryByText('Finish the draft.')).toBeNull()
})
