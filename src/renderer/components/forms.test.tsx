import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { Button } from './Button.tsx'
import { FormDialog } from './FormDialog.tsx'
import { DecimalField } from './fields/DecimalField.tsx'
import { MoneyField } from './fields/MoneyField.tsx'
import { TextField } from './fields/TextField.tsx'
import { useInlineForm } from './inline-form.ts'
import { Drawer } from './layout/Drawer.tsx'

test.each([
  ['12.5', 'USD', 1250, '12.50'],
  ['12,50', 'EUR', 1250, '12.50'],
  ['', 'USD', null, ''],
  ['1250', 'JPY', 125_000, '1250'],
  // What would make another amount of it isn't taken: the one from before counts, also for a draft.
  ['1-9.995', 'USD', 700, '19.99'],
  ['1.2.5', 'KWD', 700, '1.2'],
  ['12.5', 'JPY', 700, '12'],
  ['1e3', 'USD', 700, '1'],
  ['12k', 'USD', 700, '12'],
  ['1,234', 'USD', 700, '1,23'],
  // What is an amount in the end is taken whole.
  ['1.234,56', 'EUR', 123_456, '1234.56'],
  ['1,234,567.8', 'USD', 123_456_780, '1234567.80'],
  ['$1 234', 'USD', 123_400, '1234.00'],
  ['1,234', 'JPY', 123_400, '1234'],
])('an amount typed as "%s" in %s is %s cents', async (typed, currency, cents, shown) => {
  const changed = vi.fn()
  function Budget() {
    const [value, setValue] = useState<number | null>(700)
    changed(value)
    return <MoneyField ariaLabel="Budget" currency={currency} valueCents={value} onChange={setValue} />
  }
  const user = userEvent.setup()
  render(<Budget />)
  const field = screen.getByRole('spinbutton', { name: 'Budget' })
  expect(field).toHaveDisplayValue(/^7/)
  await user.clear(field)
  if (typed) await user.type(field, typed)
  await user.tab()
  expect(changed).toHaveBeenLastCalledWith(cents)
  expect(field).toHaveDisplayValue(shown)
})

test.each([
  ['1.234,56', 123_456, '1234.56'],
  ['1,234.56\n', 123_456, '1234.56'],
  ['1e3', 700, '7.00'],
  ['1,234', 700, '7.00'],
])('"%s" pasted over an amount makes it %s cents', async (pasted, cents, shown) => {
  function Price() {
    const [value, setValue] = useState<number | null>(700)
    return (
      <>
        <MoneyField ariaLabel="Price" currency="USD" valueCents={value} onChange={setValue} />
        <output>{value}</output>
      </>
    )
  }
  const user = userEvent.setup()
  render(<Price />)
  const field = screen.getByRole<HTMLInputElement>('spinbutton')
  await user.click(field)
  field.select()
  await user.paste(pasted)
  await user.tab()
  expect(field).toHaveDisplayValue(shown)
  expect(screen.getByRole('status')).toHaveTextContent(String(cents))
  // What was refused is still said after one has left the field.
  expect(screen.queryByRole('alert') !== null).toBe(cents === 700)
  // And no form is sent with less than was typed.
  expect(field.checkValidity()).toBe(cents !== 700)
})

test('an emptied amount can be typed anew where its owner keeps 0', async () => {
  function Limit() {
    const [value, setValue] = useState(500)
    return (
      <MoneyField
        ariaLabel="Limit"
        currency="USD"
        valueCents={value}
        onChange={cents => setValue(cents ?? 0)}
      />
    )
  }
  const user = userEvent.setup()
  render(<Limit />)
  const field = screen.getByRole('spinbutton')
  await user.clear(field)
  await user.type(field, '7,5')
  await user.tab()
  expect(field).toHaveDisplayValue('7.50')
})

test.each([
  ['-,5', 12.5],
  ['.345,5', 12_345.5],
  ['e3', 12],
])('the number 12 and then "%s" is %s', async (typed, number) => {
  const changed = vi.fn()
  function Berths() {
    const [value, setValue] = useState<number | null>(12)
    changed(value)
    return <DecimalField label="Berths" value={value} onChange={setValue} />
  }
  const user = userEvent.setup()
  render(<Berths />)
  await user.type(screen.getByLabelText('Berths'), typed)
  expect(changed).toHaveBeenLastCalledWith(number)
  expect(changed).not.toHaveBeenCalledWith(null)
})

test('a refused key leaves amount and caret where they were, and says how to write it', async () => {
  const changed = vi.fn()
  const user = userEvent.setup()
  render(<MoneyField ariaLabel="Budget" currency="USD" valueCents={125_000} onChange={changed} />)
  const field = screen.getByRole<HTMLInputElement>('spinbutton', { name: 'Budget' })
  await user.type(field, ',', { initialSelectionStart: 2, initialSelectionEnd: 2 })
  expect(field).toHaveDisplayValue('1250.00')
  expect(field.selectionStart).toBe(2)
  await user.paste('€7')
  expect(changed).not.toHaveBeenCalled()
  expect(field).toHaveAccessibleDescription('Write it as 1250.50')
  await user.keyboard('{ArrowUp}')
  expect(changed).toHaveBeenCalledExactlyOnceWith(125_100)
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

test.each(['beside', 'in place of'])(
  'Escape closes a form %s its button, not the drawer around both, and the button has the focus again',
  async place => {
    const drawerClosed = vi.fn()
    const Reason = ({ onClose }: { onClose(): void }) => (
      <form ref={useInlineForm<HTMLFormElement>(onClose)}>
        <TextField label="Reason" />
      </form>
    )
    function Decision() {
      const [open, setOpen] = useState(false)
      return (
        <Drawer label="Details" onClose={drawerClosed}>
          {(place === 'beside' || !open) && (
            <div key="choice">
              <Button>Approve</Button>
              <Button onClick={() => setOpen(true)}>Reject</Button>
            </div>
          )}
          {open && <Reason onClose={() => setOpen(false)} />}
        </Drawer>
      )
    }
    const user = userEvent.setup()
    render(<Decision />)
    screen.getByRole('button', { name: 'Reject' }).focus()
    await user.keyboard('{Enter}')
    expect(screen.getByLabelText('Reason')).toHaveFocus()
    await user.keyboard('Too late{Escape}')
    expect(screen.queryByLabelText('Reason')).toBeNull()
    expect(screen.getByRole('button', { name: 'Reject' })).toHaveFocus()
    expect(drawerClosed).not.toHaveBeenCalled()
  },
)

test('whoever adds a row types over what it begins with', async () => {
  function Stages() {
    const [stages, setStages] = useState(['Found'])
    return (
      <section>
        {stages.map((name, at) => (
          <TextField
            key={at}
            label={`Stage ${at + 1}`}
            value={name}
            onChange={({ target }) => setStages(stages.with(at, target.value))}
          />
        ))}
        <Button addsFields onClick={() => setStages([...stages, 'New stage'])}>
          Add stage
        </Button>
      </section>
    )
  }
  const user = userEvent.setup()
  render(<Stages />)
  await user.click(screen.getByRole('button', { name: 'Add stage' }))
  await user.keyboard('Visited')
  expect(screen.getByLabelText('Stage 2')).toHaveValue('Visited')
})
