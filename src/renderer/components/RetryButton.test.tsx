import { act, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test } from 'vitest'
import { Failed } from './ReadState.tsx'

test('shows that a read is tried again, once however often it is pressed', async () => {
  const tries: (() => void)[] = []
  render(<Failed error="No connection." retry={() => new Promise<void>(done => tries.push(done))} />)
  const button = screen.getByRole('button', { name: 'Retry' })
  await userEvent.dblClick(button)
  expect(tries).toHaveLength(1)
  expect(button).toHaveAttribute('aria-busy', 'true')
  await act(async () => tries[0]!())
  await userEvent.click(button)
  expect(tries).toHaveLength(2)
})
