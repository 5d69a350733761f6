import type { Promotion, ThemeProposalSummary } from '@shared/studio/theme.ts'
import { render, screen, waitFor } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { COMPANY, NO_THEME, openDesign } from '../testing.tsx'
import { ThemeSample } from './ThemeSample.tsx'

const NOTES = {
  promotions: async (): Promise<Promotion[]> => [],
  designDoc: async () => ({ markdown: '', parsed: { likes: [], dislikes: [], graveyard: [] } }),
}
const proposal = (id: string): ThemeProposalSummary => ({
  id,
  metadata: { schemaVersion: 1, revision: id, updatedAt: '', source: { kind: 'manual' }, fontFaces: [] },
  changes: [
    { name: `--${id}`, from: 'red', to: 'blue' },
    { name: '--palette-accent-600', from: 'red', to: 'blue' },
  ],
  unsourced: [],
  warnings: [],
})

test('keeps the words of a refused change, and shows what an accepted one proposes', async () => {
  const changeTheme = vi.fn(async () => {
    throw new Error('Error invoking remote method: Error: --ink is missing\n--paper is missing')
  })
  const applyProposed = vi.fn(async () => {
    // A newer one arrived meanwhile.
    snapshot.theme = { ...NO_THEME, proposal: proposal('newer') }
    return snapshot.theme
  })
  const { user, snapshot } = openDesign({ studio: { ...NOTES, changeTheme, applyProposed } })
  await user.click(await screen.findByRole('button', { name: 'Theme' }))
  const words = () => screen.getByRole('textbox', { name: 'Change the theme' })
  await user.type(words(), 'Warmer')
  await user.click(screen.getByRole('button', { name: 'Propose' }))
  expect(await screen.findByText(/--paper is missing/)).toBeVisible()
  await user.click(screen.getByRole('button', { name: 'Theme' }))
  expect(screen.queryByRole('textbox', { name: 'Change the theme' })).toBeNull()
  await user.click(screen.getByRole('button', { name: 'Theme' }))
  expect(words()).toHaveValue('Warmer')

  changeTheme.mockImplementation(async () => {
    snapshot.theme = { ...NO_THEME, proposal: proposal('first') }
    return undefined as never
  })
  await user.click(screen.getByRole('button', { name: 'Propose' }))
  expect(await screen.findByText('--first')).not.toBeVisible()
  await user.click(screen.getByText('Changes · 2'))
  expect(screen.getByText('--first')).toBeVisible()
  expect(screen.getByTitle('accent 600: red')).toBeVisible()
  expect(screen.getByTitle('accent 600: blue')).toBeVisible()
  await waitFor(() => expect(words()).toHaveValue(''))
  await user.click(screen.getByRole('button', { name: 'Apply' }))
  expect(await screen.findByText('--newer')).toBeInTheDocument()
  expect(applyProposed).toHaveBeenCalledWith('first', 'northwind')
  await waitFor(() => expect(screen.getByRole('button', { name: 'Apply' })).toBeEnabled())
})

test('shows colours that are mixed from others, and the typeface of the headings', () => {
  const changes = [
    { name: '--palette-accent-600', from: 'unset', to: 'green' },
    {
      name: '--color-accent-soft',
      from: 'unset',
      to: 'color-mix(in srgb, var(--palette-accent-600) 12%, white)',
    },
    {
      name: '--color-danger-soft',
      from: 'unset',
      to: 'color-mix(in srgb, var(--palette-danger-600) 12%, white)',
    },
    { name: '.text-heading font-family', from: 'var(--font-family-sans)', to: 'Georgia, serif' },
    { name: '.text-title font-family', from: 'var(--font-family-sans)', to: 'Georgia, serif' },
  ]
  render(<ThemeSample changes={changes} />)
  expect(screen.getByTitle('accent soft: color-mix(in srgb, green 12%, white)')).toBeVisible()
  expect(screen.queryByTitle(/^danger soft/)).toBeNull()
  expect(screen.getByText('Hamburg 0123')).toHaveStyle({ fontFamily: 'Georgia, serif' })
})

test('writes an accepted note into the company’s design document once, then clears it', async () => {
  const note: Promotion = {
    id: 'n1',
    kind: 'graveyard',
    text: 'Tabs',
    why: 'Hid the price',
    workspaceSlug: 'northwind',
  }
  const document = {
    id: 'd',
    title: 'Company design',
    section: 'books' as const,
    revision: 'r',
    editable: true,
    updatedAt: '2026-01-01T00:00:00Z',
    editedBy: 'founder' as const,
    type: 'company_design',
    content: '# Calm\n\n',
  }
  let waiting = [note]
  const resolvePromotion = vi.fn(async () => {
    if (resolvePromotion.mock.calls.length === 1) return { ok: false as const, error: 'Disk full.' }
    waiting = []
    return { ok: true as const }
  })
  const { user, calls } = openDesign({
    studio: { ...NOTES, promotions: async () => waiting, resolvePromotion },
    answers: {
      getStudioCompanyContext: COMPANY,
      getCompanyLibraryDocument: () => ({ ...document }),
      saveCompanyLibraryDocument: ({ content }) => Object.assign(document, { content, revision: 'r2' }),
    },
  })
  await user.click(await screen.findByRole('button', { name: 'Theme' }))
  await user.click(await screen.findByRole('button', { name: 'Accept' }))
  expect(await screen.findByText('Disk full.')).toBeVisible()
  await user.click(screen.getByRole('button', { name: 'Accept' }))
  await waitFor(() => expect(screen.queryByRole('button', { name: 'Accept' })).toBeNull())
  const saves = calls.filter(({ path }) => path === 'saveCompanyLibraryDocument')
  expect(saves).toMatchObject([
    {
      input: {
        expectedRevision: 'r',
        section: 'working',
        content:
          '# Calm\n\n## Tried and dropped — the graveyard\n\n- **Tabs** — Hid the price\n\n<!-- quorvane-promotion:n1 -->\n',
      },
    },
  ])
  expect(resolvePromotion).toHaveBeenLastCalledWith('n1', false, 'northwind')
})
