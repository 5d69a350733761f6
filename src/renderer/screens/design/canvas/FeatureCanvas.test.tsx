import { act, fireEvent, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { stubDesktop } from '../../../testing/desktop-stub.ts'
import { pageEntry } from '../../../testing/records.ts'
import { FeatureCanvas, type FeatureCanvasProps } from './FeatureCanvas.tsx'

const PAGES = [pageEntry('Home'), pageEntry('Cart')]

function show(props: Partial<FeatureCanvasProps> = {}) {
  const zooms: number[] = []
  function Owner({ given }: { given: Partial<FeatureCanvasProps> }) {
    const [zoom, setZoom] = useState(1)
    const onZoom = (scale: number) => {
      zooms.push(scale)
      setZoom(scale)
    }
    return <FeatureCanvas pages={PAGES} documents={{}} errors={{}} {...given} zoom={zoom} onZoom={onZoom} />
  }
  const { rerender } = render(<Owner given={props} />)
  return { zooms, give: (next: Partial<FeatureCanvasProps>) => rerender(<Owner given={next} />) }
}

const frame = (title: string) => document.querySelector<HTMLIFrameElement>(`iframe[title=${title}]`)!
/** Messages that the frame is sent, and a way to speak as its document. */
function converse(title: string) {
  const element = frame(title)
  const told: { type: string; [field: string]: unknown }[] = []
  vi.spyOn(element.contentWindow!, 'postMessage').mockImplementation((message: unknown) => {
    told.push(message as (typeof told)[number])
  })
  const say = (data: object, source: Window | null = element.contentWindow) =>
    act(() => window.dispatchEvent(new MessageEvent('message', { data, source })))
  return { told, say, types: () => told.map(({ type }) => type) }
}
const viewport = () => document.querySelector('[class*=viewport]')!
const press = (target: Element, to = 0) => {
  const at = { pointerId: 1, button: 0, buttons: 1, screenX: 0, screenY: 0 }
  fireEvent.pointerDown(target, at)
  fireEvent.pointerMove(viewport(), { ...at, screenX: to })
  fireEvent.pointerUp(viewport(), { ...at, screenX: to })
}
const activeScreen = () =>
  document.querySelector('[data-active]')?.closest('figure')?.getAttribute('aria-label')

test('shows each screen by itself where the page has no document', () => {
  const pages = [...PAGES, pageEntry('Failed'), pageEntry('Board', { artboard: { section: 's', id: 'a' } })]
  show({ pages, documents: { Home: '<p>Hi</p>', Board: '<p>No</p>' }, errors: { Failed: 'No such file' } })
  expect(frame('Home').srcdoc).toContain('__quorvaneCanvasGesture')
  expect(screen.getByRole('figure', { name: 'Cart' })).toHaveTextContent('Rendering screen…')
  expect(screen.getByRole('alert')).toHaveTextContent('No such file')
  expect(screen.getByRole('status')).toHaveTextContent('Canvas page unavailable')
  expect(screen.queryByRole('button', { name: 'Select' })).toBeNull()
})

test.each([
  [0.3, true],
  [0.5, false],
])('at a zoom of %s its introduction gives way to the names of the screens: %s', (zoom, isFar) => {
  const board = { title: 'For parents', description: 'What they see first.' }
  render(
    <FeatureCanvas pages={PAGES} documents={{}} errors={{}} board={board} zoom={zoom} onZoom={() => {}} />,
  )
  expect(screen.getByText(board.description).hasAttribute('data-far')).toBe(isFar)
})

test('a click makes a screen live; Escape, from it or from the board, lets it go', () => {
  show({ documents: { Home: '<p>Hi</p>' } })
  const { say } = converse('Home')
  const home = screen.getByRole('figure', { name: 'Home' })
  press(home, 4)
  expect(activeScreen()).toBeUndefined()
  press(home, 3)
  expect(activeScreen()).toBe('Home')
  say({ type: 'quorvane:canvas-escape', bridgeId: 'Home' }, window)
  expect(activeScreen()).toBe('Home')
  say({ type: 'quorvane:canvas-escape', bridgeId: 'Home' })
  expect(activeScreen()).toBeUndefined()
  expect(viewport()).toHaveFocus()
  press(home)
  fireEvent.keyDown(viewport(), { key: 'Escape' })
  expect(activeScreen()).toBeUndefined()
})

test('a whole page says which screens it drew, and learns what it must know', async () => {
  const user = userEvent.setup()
  const onSelecting = vi.fn()
  const onSelect = vi.fn()
  const common = { pageDocument: '<p>Page</p>', onSelecting, onSelect }
  const { give } = show(common)
  const { told, say, types } = converse('Page')
  expect(screen.getAllByText('Rendering screen…')).toHaveLength(2)
  fireEvent.load(frame('Page'))
  expect(types()).toEqual(['quorvane:canvas-view', 'quorvane:theme', 'quorvane:request-page-status'])
  say({
    type: 'quorvane:page-ready',
    screens: { Home: { state: 'rendered' }, Cart: { state: 'error', message: 'Cart broke' } },
  })
  expect(screen.getByRole('alert')).toHaveTextContent('Cart broke')
  expect(screen.queryByText('Rendering screen…')).toBeNull()
  expect(types()).not.toContain('quorvane:activate')

  const pick = { type: 'quorvane:element-selected', screenId: 'Home', src: null, tag: 'p', label: 'Hi' }
  say(pick)
  expect(onSelect).not.toHaveBeenCalled()
  await user.click(screen.getByRole('button', { name: 'Select' }))
  expect(onSelecting).toHaveBeenCalledWith(true)
  give({ ...common, selecting: true, colorMode: 'dark' })
  expect(told).toContainEqual(expect.objectContaining({ type: 'quorvane:select-mode', on: true }))
  expect(told).toContainEqual({ type: 'quorvane:theme', mode: 'dark' })
  say(pick)
  expect(onSelect).toHaveBeenCalledWith({ screenId: 'Home', src: null, tag: 'p', label: 'Hi' })
  say({ type: 'quorvane:canvas-escape', bridgeId: null })
  expect(onSelecting).toHaveBeenLastCalledWith(false)
})

test('a new document waits behind the former until it is drawn', () => {
  vi.useFakeTimers()
  stubDesktop()
  const { give } = show({ projectId: 'set-a', pageDocument: 'one' })
  const [first] = screen.getAllByTitle('Page')
  give({ projectId: 'set-a', pageDocument: 'two' })
  const [shown, next] = screen.getAllByTitle<HTMLIFrameElement>('Page')
  expect(shown).toBe(first)
  expect(next).toHaveStyle({ opacity: 0 })
  const post = vi.spyOn(next!.contentWindow!, 'postMessage').mockImplementation(() => {})
  const say = (type: string) =>
    act(() =>
      window.dispatchEvent(new MessageEvent('message', { data: { type }, source: next!.contentWindow })),
    )
  say('quorvane:frame-ready')
  expect(post).toHaveBeenCalledWith({ type: 'quorvane:frame-document', html: 'two' }, '*')
  give({ projectId: 'set-a', pageDocument: 'three' })
  expect(screen.getAllByTitle('Page')).toEqual([first, next])
  say('quorvane:frame-loaded')
  act(() => vi.advanceTimersByTime(1000))
  expect(screen.getAllByTitle('Page')).toEqual([first, next])
  say('quorvane:frame-drawn')
  act(() => vi.advanceTimersByTime(1000))
  const [now, last] = screen.getAllByTitle('Page')
  expect(now).toBe(next)
  // One that never says that it has loaded is shown all the same.
  act(() => vi.advanceTimersByTime(20_000))
  expect(screen.getAllByTitle('Page')).toEqual([last])
})

test('exports a screen, and keeps the choice when that fails', async () => {
  const user = userEvent.setup()
  const exportArtboard = vi.fn(
    async (): Promise<{ ok: true } | { ok: false; error: string }> => ({
      ok: false,
      error: 'This export is too large. Choose a smaller scale.',
    }),
  )
  stubDesktop({ studio: { exportArtboard } })
  show({ projectId: 'set-a' })
  await user.click(screen.getByRole('button', { name: 'Export Home as PNG' }))
  await user.click(screen.getByRole('combobox', { name: 'Export resolution' }))
  await user.click(screen.getByRole('option', { name: '2× · 780 × 1688 px' }))
  await user.click(screen.getByRole('button', { name: 'Save PNG' }))
  expect(await screen.findByRole('alert')).toHaveTextContent('too large')
  exportArtboard.mockResolvedValueOnce({ ok: true })
  await user.click(screen.getByRole('button', { name: 'Save PNG' }))
  await vi.waitFor(() => expect(screen.queryByRole('dialog')).toBeNull(), 60_000)
  expect(exportArtboard.mock.calls).toEqual([
    ['set-a', 'Home', 2],
    ['set-a', 'Home', 2],
  ])
  expect(activeScreen()).toBeUndefined()
})

test('exports a screen in dark mode while the canvas shows it so', async () => {
  const exportArtboard = vi.fn(async () => ({ ok: true }) as const)
  stubDesktop({ studio: { exportArtboard } })
  show({ projectId: 'set-a', colorMode: 'dark' })
  fireEvent.click(screen.getByRole('button', { name: 'Export Home as PNG' }))
  fireEvent.click(await screen.findByRole('button', { name: 'Save PNG' }))
  await vi.waitFor(() => expect(exportArtboard.mock.calls).toEqual([['set-a', 'Home', 1, 'dark']]))
})
