import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it, vi } from 'vitest'
import { EffortPicker } from './EffortPicker.tsx'
import { SessionModelPicker } from './ModelPicker.tsx'
import { selectSessionModel, sessionLevels } from './session-selection.ts'

it.each([
  ['deepseek-flash', 'deepseek'],
  ['claude-opus-5-5', 'claude'],
  ['gpt-6.2-sol', 'codex'],
])('%s runs on %s', (model, engine) => expect(selectSessionModel(model)).toEqual({ engine, model }))

it('shows a retired model as its successor, and within a fixed engine only its models', async () => {
  const onChange = vi.fn()
  const selection = { engine: 'claude' as const, model: 'claude-opus-5' }
  render(<SessionModelPicker engine="claude" selection={selection} onChange={onChange} />)
  // Its name holds what is seen, for those who speak to the computer.
  await userEvent.click(screen.getByRole('button', { name: 'Model: Opus 5.5' }))
  expect(screen.getByRole('menuitemradio', { checked: true })).toHaveTextContent('Opus 5.5')
  expect(screen.queryByRole('menuitemradio', { name: /GPT/ })).toBeNull()
  await userEvent.click(screen.getByRole('menuitemradio', { name: /Haiku/ }))
  expect(onChange).toHaveBeenCalledExactlyOnceWith({ engine: 'claude', model: 'claude-haiku-5-5' })
})

it('shows an effort that the model lacks as automatic, and changes it only when asked', async () => {
  const onChange = vi.fn()
  render(<EffortPicker levels={sessionLevels('deepseek', null)} effort="xhigh" onChange={onChange} />)
  await userEvent.click(screen.getByRole('button', { name: 'Effort: Automatic' }))
  expect(screen.getByRole('menuitemradio', { checked: true })).toHaveTextContent('Automatic')
  expect(onChange).not.toHaveBeenCalled()
  await userEvent.click(screen.getByRole('menuitemradio', { name: 'Max' }))
  expect(onChange).toHaveBeenCalledExactlyOnceWith('max')
})
