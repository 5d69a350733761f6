import { act, fireEvent, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useRef, useState } from 'react'
import { describe, expect, test, vi } from 'vitest'
import { IconButton } from './Button.tsx'
import { ConfirmDialog } from './ConfirmDialog.tsx'
import { useDismiss } from './dismiss.ts'
import { ExpandableImage } from './ExpandableImage.tsx'
import { DateRangePicker } from './fields/DateRangePicker.tsx'
import { PopoverPanel } from './PopoverPanel.tsx'
import { StudioSelect } from './StudioSelect.tsx'
import { TooltipLayer } from './TooltipLayer.tsx'
import { placeTooltip } from './tooltip-place.ts'

describe('ConfirmDialog', () => {
  function Deleting({ busy = false, confirmWord }: { busy?: boolean; confirmWord?: string }) {
    const [open, setOpen] = useState(false)
    return (
      <>
        <button type="button" onClick={() => setOpen(true)}>
          Delete…
        </button>
        {open && (
          <ConfirmDialog
            title="Delete this workspace?"
            description="Everything in it is removed."
            confirmLabel="Delete workspace"
            confirmWord={confirmWord}
            busy={busy}
            onConfirm={confirmed}
            onClose={() => setOpen(false)}
          />
        )}
      </>
    )
  }
  const confirmed = vi.fn()

  test('wants the exact word, and gives the focus back when it closes', async () => {
    const user = userEvent.setup()
    render(<Deleting confirmWord="delete" />)
    await user.click(screen.getByRole('button', { name: 'Delete…' }))
    const field = screen.getByRole('textbox', { name: 'Type delete to confirm' })
    const confirm = screen.getByRole('button', { name: 'Delete workspace' })
    expect(field).toHaveFocus()
    await user.type(field, 'Delete')
    expect(confirm).toBeDisabled()
    await user.clear(field)
    await user.type(field, ' delete ')
    expect(confirm).toBeEnabled()
    await user.keyboard('{Escape}')
    expect(screen.queryByRole('dialog')).not.toBeInTheDocument()
    await vi.waitFor(() => expect(screen.getByRole('button', { name: 'Delete…' })).toHaveFocus(), 60_000)
    expect(confirmed).not.toHaveBeenCalled()
  })

  test('confirms without submitting the form it was opened from', async () => {
    const user = userEvent.setup()
    const submitted = vi.fn()
    render(
      <form onSubmit={submitted}>
        <Deleting />
      </form>,
    )
    await user.click(screen.getByRole('button', { name: 'Delete…' }))
    await user.click(screen.getByRole('button', { name: 'Delete workspace' }))
    expect(confirmed).toHaveBeenCalledOnce()
    expect(submitted).not.toHaveBeenCalled()
  })

  test('stays while busy, and Enter alone destroys nothing', async () => {
    const user = userEvent.setup()
    const { rerender } = render(<Deleting />)
    await user.click(screen.getByRole('button', { name: 'Delete…' }))
    expect(screen.getByRole('button', { name: 'Cancel' })).toHaveFocus()
    rerender(<Deleting busy />)
    await user.keyboard('{Escape}')
    confirmed.mockClear()
    await user.click(screen.getByRole('button', { name: 'Working…' }))
    expect(confirmed).not.toHaveBeenCalled()
  })
})

describe('TooltipLayer', () => {
  const hover = (element: Element) => fireEvent.pointerOver(element, { pointerType: 'mouse' })
  const later = (ms: number) => act(() => vi.advanceTimersByTime(ms))

  test('shows after a rest, once for the whole control, and hides on any press', () => {
    vi.useFakeTimers()
    render(
      <>
        <IconButton label="Archive">
          <svg data-testid="drawing" />
        </IconButton>
        <p data-tooltip="">Nothing to say</p>
        <TooltipLayer />
      </>,
    )
    const button = screen.getByRole('button')
    hover(button)
    later(300)
    hover(screen.getByTestId('drawing'))
    expect(screen.queryByRole('tooltip')).toBeNull()
    later(50)
    expect(screen.getByRole('tooltip')).toHaveTextContent('Archive')
    fireEvent.pointerDown(button)
    expect(screen.queryByRole('tooltip')).toBeNull()
    hover(screen.getByText('Nothing to say'))
    later(1000)
    expect(screen.queryByRole('tooltip')).toBeNull()
  })

  test('shows whole what ends with “…”, and nothing that one can read', () => {
    vi.useFakeTimers()
    const width = vi.spyOn(Element.prototype, 'scrollWidth', 'get')
    width.mockImplementation(function (this: Element) {
      return (this.textContent ?? '').length
    })
    vi.spyOn(Element.prototype, 'clientWidth', 'get').mockReturnValue(20)
    const cut = { textOverflow: 'ellipsis' }
    render(
      <>
        <p style={cut}>
          Ida has <b>paid twice</b> for her berth
        </p>
        <p style={cut}>Per has paid</p>
        <p>Jonas has paid nothing since May</p>
        <p style={cut}>Eva: {'I wrote last week about my berth. '.repeat(20)}</p>
        <TooltipLayer />
      </>,
    )
    const shown = (words: string | RegExp) => {
      hover(screen.getByText(words))
      later(1000)
      return screen.queryByRole('tooltip')?.textContent
    }
    expect(shown('paid twice')).toBe('Ida has paid twice for her berth')
    expect(shown('Per has paid')).toBeUndefined()
    expect(shown('Jonas has paid nothing since May')).toBeUndefined()
    expect(shown(/^Eva/), 'a whole letter').toBeUndefined()
    vi.restoreAllMocks()
  })

  const VIEW = { width: 800, height: 600 }
  const TIP = { width: 100, height: 24 }
  test.each([
    ['below, centred', { left: 200, top: 100, bottom: 128, width: 28 }, { left: 164, top: 134 }],
    ['above, near the bottom', { left: 200, top: 550, bottom: 578, width: 28 }, { left: 164, top: 520 }],
    ['inside the right edge', { left: 770, top: 100, bottom: 128, width: 28 }, { left: 692, top: 134 }],
    ['inside the left edge', { left: 0, top: 100, bottom: 128, width: 28 }, { left: 8, top: 134 }],
  ])('%s', (_, anchor, place) => expect(placeTooltip(anchor, TIP, VIEW)).toEqual(place))
})

describe('ExpandableImage', () => {
  test.each([
    ['a press opens it', 5, true],
    ['a drag does not', 6, false],
  ])('%s', (_, moved, opens) => {
    const around = vi.fn()
    render(
      // biome-ignore lint/a11y: listens for what must not arrive
      <div onClick={around}>
        <ExpandableImage src="a.png" alt="A hill" />
      </div>,
    )
    const image = screen.getByRole('button', { name: 'Expand A hill' })
    fireEvent.pointerDown(image, { clientX: 10, clientY: 10 })
    fireEvent.click(image, { clientX: 10 + moved, clientY: 10 })
    expect(screen.queryByRole('dialog', { name: 'A hill' }) !== null).toBe(opens)
    expect(around).not.toHaveBeenCalled()
  })

  test('Escape closes the picture alone', async () => {
    const user = userEvent.setup()
    const outside = vi.fn()
    window.addEventListener('keydown', outside)
    render(<ExpandableImage src="a.png" />)
    screen.getByRole('button', { name: 'Expand image' }).focus()
    await user.keyboard('{Enter}')
    expect(screen.getByRole('dialog', { name: 'Image preview' })).toBeInTheDocument()
    outside.mockClear()
    await user.keyboard('{Escape}')
    expect(screen.queryByRole('dialog')).toBeNull()
    expect(outside).not.toHaveBeenCalled()
    window.removeEventListener('keydown', outside)
  })
})

test('a popover stays open for a press in the lists it opened, and closes for any other', async () => {
  const close = vi.fn()
  function Popover() {
    const panel = useRef<HTMLDivElement>(null)
    useDismiss(true, [panel], close)
    return (
      <>
        <div ref={panel}>panel</div>
        <div role="listbox">choices</div>
        <p>page</p>
      </>
    )
  }
  render(<Popover />)
  fireEvent.mouseDown(screen.getByText('panel'))
  fireEvent.mouseDown(screen.getByText('choices'))
  expect(close).not.toHaveBeenCalled()
  fireEvent.mouseDown(screen.getByText('page'))
  expect(close).toHaveBeenCalledOnce()
})

test('what a popover offers takes no key that was not meant for it', async () => {
  const user = userEvent.setup()
  const signOut = vi.fn()
  render(
    <PopoverPanel label="Account" trigger={<button type="button">Ada</button>}>
      <button type="button" onClick={signOut}>
        Sign out
      </button>
    </PopoverPanel>,
  )
  await user.click(screen.getByRole('button', { name: 'Ada' }))
  await user.keyboard('{Enter} ')
  expect(signOut).not.toHaveBeenCalled()
  await user.keyboard('{Tab}{Enter}')
  expect(signOut).toHaveBeenCalledOnce()
})

test('a select takes the empty text as a choice like any other', async () => {
  const user = userEvent.setup()
  const choose = vi.fn()
  const options = [
    { value: '', label: 'Let the host choose' },
    { value: 'high', label: 'High' },
  ]
  const { rerender } = render(
    <StudioSelect ariaLabel="Effort" value="gone" onChange={choose} options={options} />,
  )
  expect(screen.getByRole('combobox', { name: 'Effort' })).toHaveTextContent('Select…')
  rerender(<StudioSelect ariaLabel="Effort" value="high" onChange={choose} options={options} />)
  screen.getByRole('combobox', { name: 'Effort' }).focus()
  // A letter that slips out chooses nothing.
  await user.keyboard('l')
  expect(choose).not.toHaveBeenCalled()
  await user.keyboard('{Enter}{ArrowUp}{Enter}')
  expect(choose).toHaveBeenCalledWith('')
})

test.each(['a select', 'a date range'])(
  '%s that rests after a choice keeps the keyboard’s place',
  async kind => {
    const user = userEvent.setup()
    function Chosen() {
      const [chosen, setChosen] = useState(false)
      const dates = { from: '2026-03-01', to: '2026-03-07' }
      return kind === 'a select' ? (
        <StudioSelect
          ariaLabel="Choice"
          value="a"
          options={['a', 'b'].map(value => ({ value, label: value }))}
          disabled={chosen}
          onChange={() => setChosen(true)}
        />
      ) : (
        <DateRangePicker label="Choice" value={dates} disabled={chosen} onChange={() => setChosen(true)} />
      )
    }
    render(<Chosen />)
    const choice = screen.getByLabelText(/^Choice/)
    choice.focus()
    await user.keyboard('{Enter}')
    if (kind === 'a select') await user.keyboard('{ArrowDown}{Enter}')
    else {
      screen.getByRole('button', { name: 'Apply' }).focus()
      await user.keyboard('{Enter}')
    }
    await vi.waitFor(() => expect(screen.queryByText('b')).toBeNull(), 60_000)
    expect(choice).toHaveFocus()
    await user.keyboard('{Enter}')
    expect(choice).toHaveAttribute('aria-expanded', 'false')
  },
)
