import { render, screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import { PromptsTold } from './PromptsTold.tsx'

it('tells that a turn is over to whoever saw it at work, and nothing of what was over before', () => {
  const { rerender } = render(<PromptsTold key="a" count={0} atWork={false} />)
  const told = (key: string, count: number, atWork: boolean) => {
    rerender(<PromptsTold key={key} count={count} atWork={atWork} />)
    return screen.getByRole('status').textContent
  }
  expect(screen.getByRole('status')).toBeEmptyDOMElement()
  expect(told('a', 0, true)).toBe('')
  expect(told('a', 1, true)).toBe('An agent waits for your answer.')
  expect(told('a', 0, true)).toBe('')
  expect(told('a', 0, false)).toBe('The agent’s turn is over.')
  expect(told('b', 0, false)).toBe('')
})
