import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { FormDialog } from './FormDialog.tsx'
import { MoneyField } from './fields/MoneyField.tsx'
import { TextField } from './fields/TextField.tsx'

test.each([
  ['12.5', 1250, '12.50'],
  ['1.005', 101, '1.01'],
  ['-3', 0, '0.00'],
  ['', null, ''],
])('an amount typed as "%s" is %s cents', async (typed, cents, shown) => {
  const changed = vi.fn()
  function Budget() {
    const [value, setValue] = useState<number | null>(700)
    changed(value)
    return <MoneyField ariaLabel="Budget" currency="USD" valueCents={value} onChange={setValue} />
  }
  const user = userEvent.setup()
  render(<Budget />)
  const field = screen.getByRole('spinbutton', { name: 'Budget' })
  expect(field).toHaveDisplayValue('7.00')
  await user.clear(field)
  if (typed) await user.type(field, typed)
  await user.tab()
  expect(changed).toHaveBeenLastCalledWith(cents)
  expect(field).toHaveDisplayValue(shown)
})

test('Escape never throws away what was typed into a dialog', async () => {
  const closed = vi.fn()
  function Naming() {
    const [name, setName] = useState('')
    return (
      <FormDialog
        title="New audience"
        submitLabel="Create"
        changed={name !== ''}
        onSubmit={() => {}}
        onClose={closed}
      >
        <TextField label="Name" value={name} onChange={event => setName(event.target.value)} />
      </FormDialog>
    )
  }
  const user = userEvent.setup()
  render(<Naming />)
  await user.type(screen.getByLabelText('Name'), 'Skippers{Escape}')
  expect(closed).not.toHaveBeenCalled()
  await user.click(screen.getByRole('button', { name: 'Keep editing' }))
  expect(screen.getByLabelText('Name')).toHaveValue('Skippers')
  await user.keyboard('{Escape}')
  await user.click(screen.getByRole('button', { name: 'Discard' }))
  expect(closed).toHaveBeenCalledOnce()
})
