import type { StudioSnapshot } from '@shared/studio/generation.ts'
import type { ProjectSummary } from '@shared/studio/project.ts'
import { act, screen, waitFor } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { stubDesktop } from '../../testing/desktop-stub.ts'
import { pageEntry, READY_RUNTIMES } from '../../testing/records.ts'
import { renderScreen } from '../../testing/render-screen.tsx'
import { Design } from './Design.tsx'

const project = (id: string, more: Partial<ProjectSummary> = {}): ProjectSummary => ({
  ...{ id, name: id, createdAt: '', updatedAt: '', reviewStatus: 'passed', draft: null, headCheckpoint: 1 },
  ...more,
})
const studio = (more: Partial<StudioSnapshot> = {}): StudioSnapshot => ({
  projects: [project('set-a'), project('set-b', { reviewStatus: 'needs_review' })],
  pages: { 'set-a': [pageEntry('Home')], 'set-b': [pageEntry('Cart'), pageEntry('Pay')] },
  theme: {
    ...{ revision: null, source: null, fontFaces: [], proposal: null, codebases: [] },
    run: { running: false, error: null },
  },
  ...{ model: '', models: [], media: [], settings: {}, ready: true },
  ...more,
})

function open(snapshot: StudioSnapshot, route = '/design') {
  const read = vi.fn(async () => snapshot)
  const readPage = vi.fn(async (_: string, key: string) => `<p>${key}</p>`)
  const setSetting = vi.fn(async (_: unknown) => {})
  const { push } = stubDesktop({
    studio: { snapshot: read, readPage, setSetting, conversation: async () => [] },
  })
  return {
    ...renderScreen(<Design />, { getNativeRuntimes: READY_RUNTIMES }, { route }),
    read,
    readPage,
    setSetting,
    push,
  }
}

test('opens the saved project with its whole page in one document', async () => {
  const { readPage } = open(studio({ settings: { activeProject: 'set-b' } }))
  expect(await screen.findByText('Feature canvas · 2 screens')).toBeVisible()
  expect(screen.getByText('Visual review blocked · candidate design')).toBeVisible()
  await waitFor(() => expect(screen.getByTitle('Page')).toBeInTheDocument())
  expect(readPage.mock.calls).toEqual([['set-b', 'board:canvas']])
})

test.each([
  ['set-b', 'Feature canvas · 2 screens'],
  ['set-gone', 'Feature canvas · 1 screen'],
])('an address that names %s shows "%s"', async (id, expected) => {
  open(studio({ settings: { activeProject: 'set-gone-too' } }), `/design?project=${id}`)
  expect(await screen.findByText(expected)).toBeVisible()
})

test('a project that its initiative opened is open the next time, too', async () => {
  const { setSetting } = open(studio({ settings: { activeProject: 'set-a' } }), '/design?project=set-b')
  await waitFor(() => expect(setSetting).toHaveBeenCalledWith({ activeProject: 'set-b' }))
})

test('a page without a document shows its screens one by one', async () => {
  const { readPage } = open(studio())
  readPage.mockImplementation(async (_, key) => {
    if (key.startsWith('board:')) throw new Error('Workspace page document not found')
    return '<p>Home</p>'
  })
  await waitFor(() => expect(document.querySelector('iframe[title=Home]')).toBeInTheDocument())
})

test('a page that hangs shows its screens one by one, and draws the one that hangs again when asked', async () => {
  const { user } = open(studio({ settings: { activeProject: 'set-b' } }))
  const frame = (title: string) =>
    waitFor(() => {
      const found = document.querySelector<HTMLIFrameElement>(`iframe[title=${title}]`)
      expect(found).not.toBeNull()
      return found!
    })
  const hang = async (title: string) => {
    const { contentWindow: source } = await frame(title)
    const data = { type: 'quorvane:frame-stuck' }
    act(() => window.dispatchEvent(new MessageEvent('message', { data, source })))
  }
  await hang('Page')
  await hang('Cart')
  expect(await screen.findByRole('alert')).toHaveTextContent('This screen never finished drawing')
  await frame('Pay')
  await user.click(screen.getByRole('button', { name: 'Draw again' }))
  await frame('Cart')
  expect(screen.queryByRole('alert')).toBeNull()
})

test('a change of files reads the studio and the page again, and keeps what is shown', async () => {
  const { read, readPage, push } = open(studio())
  await waitFor(() => expect(screen.getByTitle('Page')).toBeInTheDocument())
  const before = screen.getByTitle('Page')
  act(() => push('studio:onStream', { type: 'workspace-live', projectId: 'set-a', paths: ['a.tsx'] }))
  await waitFor(() => expect(readPage).toHaveBeenCalledTimes(2))
  expect(read).toHaveBeenCalledTimes(2)
  expect(screen.getByTitle('Page')).toBe(before)
})

test('tells what can’t be drawn once the designer is done, though no file changes then', async () => {
  const { readPage, push } = open(studio({ projects: [project('set-a', { origin: 'import' })] }))
  await screen.findByTitle('Home')
  const tell = (event: object) =>
    act(async () => push('studio:onStream', { requestId: 'r', projectId: 'set-a', ...event }))
  await tell({ type: 'workspace-status', phase: 'editing', note: '' })
  readPage.mockRejectedValue(new Error('Cannot resolve Studio module: ../lib/Map'))
  await tell({ type: 'workspace-live', paths: ['screens/Home.tsx'] })
  await screen.findByText('Rendering page…')
  await tell({ type: 'workspace-error', stage: 'cancelled', message: '' })
  await screen.findByText(/^Cannot resolve/)
})

test('a named page stays open when the screen goes by which it was chosen', async () => {
  const [shop, letting] = ['Shop', 'Letting'].map(name => ({ id: name, name, board: {} }))
  const pages = [
    pageEntry('Home', { page: shop }),
    pageEntry('Table', { page: letting }),
    pageEntry('Map', { page: letting }),
  ]
  const { read, push } = open(
    studio({ pages: { 'set-a': pages }, settings: { activePages: { 'set-a': 'Table' } } }),
  )
  expect(await screen.findByRole('button', { name: /^Letting/ })).toBeVisible()
  read.mockResolvedValue(studio({ pages: { 'set-a': [pages[0]!, pages[2]!] } }))
  act(() => push('studio:onStream', { type: 'workspace-live', projectId: 'set-a', paths: ['pages.json'] }))
  await waitFor(() => expect(document.querySelector('figure[aria-label=Table]')).toBeNull())
  expect(screen.getByRole('button', { name: /^Letting/ })).toBeVisible()
})

test('says that no agent is signed in, and leaves zen by Escape', async () => {
  const { user } = open(studio({ ready: false }))
  expect(await screen.findByText(/^Studio is not ready\./)).toBeVisible()
  const zen = screen.getByRole('button', { name: 'Zen' })
  await user.click(zen)
  expect(zen).toHaveAttribute('aria-pressed', 'true')
  await user.keyboard('{Escape}')
  expect(zen).toHaveAttribute('aria-pressed', 'false')
})
