import { fireEvent, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { expect, it, vi } from 'vitest'
import { RoomComposer, type RoomComposerProps } from './RoomComposer.tsx'

const COMMANDS = ['clear', 'compact', 'review'].map(name => ({
  name,
  description: name,
  argumentHint: null,
  source: 'quorvane',
}))

function open(props: Partial<RoomComposerProps> = {}) {
  const onSend = vi.fn()
  const outer = vi.fn()
  function Room() {
    const [value, setValue] = useState('')
    return (
      // biome-ignore lint/a11y/noStaticElementInteractions: plays the room around it
      <div onKeyDown={event => outer(event.key)}>
        <RoomComposer
          value={value}
          onChange={setValue}
          placeholder="Write"
          running={false}
          sending={false}
          stopping={false}
          queued={[]}
          onWithdraw={() => {}}
          canSend={value.trim() !== ''}
          onSend={onSend}
          onStop={() => {}}
          commands={{ items: COMMANDS, loading: false, unavailable: null }}
          {...props}
        />
      </div>
    )
  }
  render(<Room />)
  const field = screen.getByRole<HTMLTextAreaElement>('textbox', { name: 'Message' })
  return { user: userEvent.setup(), field, onSend, outer }
}
const marked = () => screen.queryByRole('option', { selected: true })?.textContent

it('makes a line with Enter and sends with Ctrl or Cmd, never while an input method composes', async () => {
  const { user, field, onSend } = open()
  await user.type(field, 'One{Enter}two')
  expect(field).toHaveValue('One\ntwo')
  fireEvent.keyDown(field, { key: 'Enter', ctrlKey: true, isComposing: true })
  expect(onSend).not.toHaveBeenCalled()
  await user.keyboard('{Control>}{Enter}{/Control}{Meta>}{Enter}{/Meta}')
  expect(onSend).toHaveBeenCalledTimes(2)
  expect(field).toHaveValue('One\ntwo')
})

it('moves, picks and closes its menu by keys, and keeps them to itself', async () => {
  const { user, field, outer, onSend } = open()
  await user.type(field, '/C')
  expect(marked()).toMatch('/clear')
  await user.keyboard('{ArrowUp}')
  expect(marked()).toMatch('/compact')
  outer.mockClear()
  await user.keyboard('{Escape}')
  expect(screen.queryByRole('listbox')).toBeNull()
  expect(outer).not.toHaveBeenCalled()
  await user.keyboard('{Escape}')
  expect(outer).toHaveBeenCalledWith('Escape')
  await user.keyboard('o')
  expect(marked()).toMatch('/compact')
  await user.keyboard('{Enter}')
  expect(field).toHaveValue('/compact ')
  await user.clear(field)
  await user.type(field, '/none{Enter}')
  expect(field).toHaveValue('/none\n')
  await user.clear(field)
  await user.type(field, '/cl{Control>}{Enter}{/Control}')
  expect(onSend).toHaveBeenCalledOnce()
})

it.each<[string, Partial<RoomComposerProps>, { send: string; enabled: boolean; stop: boolean }]>([
  ['nothing runs', {}, { send: 'Send', enabled: true, stop: false }],
  ['a turn runs', { running: true }, { send: 'Steer', enabled: true, stop: true }],
  ['a stop is on its way', { running: true, stopping: true }, { send: 'Steer', enabled: false, stop: true }],
  ['messages wait', { queued: [{ id: '1', content: 'x' }] }, { send: 'Send', enabled: true, stop: true }],
  ['the device is away', { disabledReason: 'Open it.' }, { send: 'Send', enabled: false, stop: false }],
  ['it takes no messages', { readOnly: true }, { send: 'Send', enabled: false, stop: false }],
])('shows what can be done when %s', (_, props, { send, enabled, stop }) => {
  open({ ...props, canSend: true })
  const button = screen.getByRole('button', { name: send })
  if (enabled) expect(button).toBeEnabled()
  else expect(button).toBeDisabled()
  expect(Boolean(screen.queryByRole('button', { name: 'Stop' }))).toBe(stop)
})

it('takes dropped files, and nothing else that is dragged', () => {
  const onFiles = vi.fn()
  const { field } = open({ onFiles })
  const file = new File(['x'], 'a.md')
  fireEvent.drop(field, { dataTransfer: { types: ['text/plain'], files: [] } })
  fireEvent.drop(field, { dataTransfer: { types: ['Files'], files: [file] } })
  expect(onFiles.mock.calls).toEqual([[[file]]])
})

it('sends what an input method still holds only where it is told to', () => {
  const { onSend } = open({ canSend: true, sendsComposing: true })
  const field = screen.getByRole('textbox')
  fireEvent.keyDown(field, { key: 'Enter', isComposing: true })
  expect(onSend).not.toHaveBeenCalled()
  fireEvent.keyDown(field, { key: 'Enter', metaKey: true, isComposing: true })
  expect(onSend).toHaveBeenCalledOnce()
})
