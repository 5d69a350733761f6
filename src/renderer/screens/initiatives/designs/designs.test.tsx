/*
 * Tests the card, the viewer and the canvas through what the user sees and does, and the geometry
 * of the canvas by its numbers. `card` renders the card against a stubbed API, with screens made
 * by `shot`. The viewer's test watches the order of its callbacks, and the canvas is driven by raw
 * pointer events.
 */
import type { InitiativeDesignScreen } from '@quorvane/api-server'
import { fireEvent, screen, within } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import type { InitiativeDesignJob } from '../../../data/initiative-links.model.ts'
import { refusal } from '../../../testing/api-stub.ts'
import { renderScreen } from '../../../testing/render-screen.tsx'
import { DesignCanvas } from './DesignCanvas.tsx'
import { DesignViewer } from './DesignViewer.tsx'
import { fit, layout, zoom } from './design-view.ts'
import { InitiativeDesignCard } from './InitiativeDesignCard.tsx'

/**
 * Has a size and no dark picture unless `fields` says otherwise. The picture's data is a plain
 * word, so that a test can tell which one is shown.
 */
const shot = (id: string, fields: Partial<InitiativeDesignScreen> = {}): InitiativeDesignScreen => ({
  id,
  name: `Screen ${id}`,
  image: 'LIGHT',
  imageDark: null,
  width: 390,
  height: 844,
  ...fields,
})
const shots = (count: number) => Array.from({ length: count }, (_, index) => shot(`s${index}`))
/**
 * Only the fields that these tests need, hence the cast.
 */
const job = { jobId: 'j', title: 'Board', status: 'review' } as InitiativeDesignJob
const approval = {
  canApprove: true,
  approving: false,
  approveError: null,
  changedInStudio: false,
  toComposer: vi.fn(),
  onApprove: vi.fn(),
}

/**
 * Takes the screens to answer with, or a function that throws to make the read fail.
 */
const card = (screens: InitiativeDesignScreen[] | (() => never)) =>
  renderScreen(<InitiativeDesignCard job={job} onView={vi.fn()} {...approval} />, {
    getInitiativeDesignScreens: screens,
  })

// Six and seven lie on both sides of the limit. With seven the tile takes the sixth place and
// stands for two screens.
it('shows six screens whole, and of seven the first five until asked', async () => {
  const { user, unmount } = card(shots(6))
  expect(await screen.findAllByRole('button', { name: /^Expand/ })).toHaveLength(6)
  unmount()
  card(shots(7))
  await user.click(await screen.findByRole('button', { name: 'Show 2 more screens' }))
  expect(screen.getAllByRole('button', { name: /^Expand/ })).toHaveLength(7)
})

it.each([
  ['all alike', shots(2), '2 screens · 390×844'],
  ['one alone', shots(1), '1 screen · 390×844'],
  ['of two sizes', [shot('a'), shot('b', { width: 1280 })], '2 screens'],
  ['one without a size', [shot('a'), shot('b', { height: null })], '2 screens'],
])('tells the size of screens %s', async (_, screens, words) => {
  card(screens)
  expect(await screen.findByText(words)).toBeVisible()
})

// The second screen has no dark picture and keeps its light one, while the toggle appears because
// of the first.
it('shows dark pictures where there are any, and offers them only then', async () => {
  const { user } = card([shot('a', { imageDark: 'DARK' }), shot('b')])
  await user.click(await screen.findByRole('button', { name: 'Dark' }))
  const sources = screen.getAllByRole('button', { name: /^Expand/ }).map(image => image.getAttribute('src'))
  // What follows the comma of the data URL is the picture's data.
  expect(sources.map(src => src?.split(',')[1])).toEqual(['DARK', 'LIGHT'])
})

it('says why there is nothing to review', async () => {
  card(() => {
    throw refusal('NOT_FOUND', 'This design was not found.')
  })
  expect(await screen.findByRole('alert')).toHaveTextContent(
    'Screens couldn’t be loaded: This design was not found.',
  )
  // The alert is awaited first, so the button is missing because of the error and not because of
  // loading.
  expect(screen.queryByRole('button', { name: 'Review screens' })).toBeNull()
})

it('asks for changes once the viewer is gone, so that the composer can take the focus', async () => {
  const order: string[] = []
  // Starts without the viewer, so that `onClose` can take it away again as a parent would.
  const { user, rerender } = renderScreen(<div />, { getInitiativeDesignScreens: shots(1) })
  const viewer = (
    <DesignViewer
      job={job}
      superseded={false}
      focus={null}
      {...approval}
      onClose={() => {
        order.push('close')
        // The removal is what makes the dialog release the focus, and `changes` is reported from
        // there.
        rerender(<div />)
      }}
      onRequestChanges={() => order.push('changes')}
    />
  )
  rerender(viewer)
  const dialog = await screen.findByRole('dialog', { name: 'Design screens: Board' })
  expect(within(dialog).getByText('Awaiting your review')).toBeVisible()
  await user.click(within(dialog).getByRole('button', { name: 'Request changes' }))
  // Polled, as the second call need not have come by the time the click returns.
  await expect.poll(() => order).toEqual(['close', 'changes'])
})

it('opens a screen that is pressed, and pans when the press moves on', () => {
  // Stubbed where the test DOM lacks it, because the press handler calls it.
  HTMLElement.prototype.setPointerCapture ??= () => {}
  renderScreen(<DesignCanvas screens={shots(1)} mode="light" focus={null} />)
  const image = screen.getByRole('button', { name: 'Expand Screen s0' })
  const drag = (x: number, y: number) => {
    fireEvent.pointerDown(image, { button: 0, clientX: 0, clientY: 0 })
    fireEvent.pointerMove(image, { clientX: x, clientY: y })
    fireEvent.pointerUp(image)
  }
  // 3 + 2 = 5 is more than the 4 pixels allowed, so this is a pan and opens nothing.
  drag(3, 2)
  expect(screen.queryByRole('dialog')).toBeNull()
  // 3 + 1 = 4 is not more than 4, so this still counts as a press.
  drag(3, 1)
  expect(screen.getByRole('dialog', { name: 'Screen s0' })).toBeVisible()
})

it('places, fits and zooms', () => {
  const { placed, content } = layout([shot('a'), shot('b', { width: null, height: null }), shot('c')])
  // The second screen has no size and takes the fallback of 390×844, so each one starts 390 + 56 =
  // 446 after the one before.
  expect(placed.map(one => one.x)).toEqual([0, 446, 892])
  // Three widths and two gaps: 3 × 390 + 2 × 56 = 1282. No gap follows the last.
  expect(content).toMatchObject({ width: 1282, height: 844 })
  // The width decides: (713 - 72) / 1282 = 0.5. Then x is (713 - 641) / 2 = 36, and y is (900 -
  // 422) / 2 + 10 = 249.
  expect(fit({ width: 713, height: 900 }, content)).toEqual({ scale: 0.5, x: 36, y: 249 })
  expect(fit({ width: 9000, height: 9000 }, content).scale).toBe(1)
  const at = { x: 100, y: 50 }
  // The point stays in place: 100 - 100 × 1.25 = -25 and 50 - 50 × 1.25 = -12.5.
  expect(zoom({ scale: 1, x: 0, y: 0 }, 1.25, at)).toEqual({ scale: 1.25, x: -25, y: -12.5 })
  // 1.8 × 1.25 would be 2.25 and is held at 2.
  expect(zoom({ scale: 1.8, x: 0, y: 0 }, 1.25, at).scale).toBe(2)
  // At the lower limit the scale cannot shrink, so the position must not drift either.
  expect(zoom({ scale: 0.05, x: 3, y: 4 }, 0.8, at)).toEqual({ scale: 0.05, x: 3, y: 4 })
})
