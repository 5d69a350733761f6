import type { DateRange } from '@quorvane/operating-contracts'
import { screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import { renderScreen } from '../../testing/render-screen.tsx'
import { addMonths, dayByKey } from './calendar.ts'
import { DateRangePicker } from './DateRangePicker.tsx'

it.each([
  ['2026-03-31', 'PageUp', false, '2026-02-28'],
  ['2026-01-31', 'PageDown', false, '2026-02-28'],
  ['2024-02-29', 'PageUp', true, '2023-02-28'],
  ['2026-03-08', 'Home', false, '2026-03-08'],
  ['2026-04-01', 'Home', false, '2026-03-29'],
  ['2026-03-07', 'End', false, '2026-03-07'],
  ['2026-03-01', 'ArrowUp', false, '2026-02-22'],
  ['2026-03-01', 'a', false, null],
])('leads from %s by %s', (day, key, shiftKey, next) => {
  expect(dayByKey(day, { key, shiftKey })).toBe(next)
})

it('keeps to the end of shorter months', () => {
  expect(addMonths('2026-12-31', 2)).toBe('2027-02-28')
})

const open = async (value: DateRange) => {
  const applied: DateRange[] = []
  const week = { from: '2026-03-01', to: '2026-03-07' }
  const { user } = renderScreen(
    <DateRangePicker
      value={value}
      onChange={range => applied.push(range)}
      presets={[{ label: '7 days', value: week }]}
    />,
  )
  await user.click(screen.getByRole('button', { name: /^Reporting period/ }))
  return { user, applied, press: (name: string) => user.click(screen.getByRole('button', { name })) }
}

it('takes two days in any order, and tells only when they are applied', async () => {
  const { applied, press, user } = await open({ from: '2026-03-10', to: '2026-03-12' })
  await press('March 20, 2026')
  expect(screen.getByRole('button', { name: 'Apply' })).toBeDisabled()
  await press('March 17, 2026')
  expect(applied).toEqual([])
  await press('Apply')
  expect(applied).toEqual([{ from: '2026-03-17', to: '2026-03-20' }])
  await user.click(screen.getByRole('button', { name: /^Reporting period/ }))
  expect(screen.getByRole('button', { name: /^From/ })).toHaveTextContent('Mar 10, 2026')
})

it('is worked by keyboard, and knows a preset that was reached by hand', async () => {
  const { press, user } = await open({ from: '2026-03-10', to: '2026-03-12' })
  screen.getByRole('button', { name: 'March 10, 2026' }).focus()
  await user.keyboard('{PageUp}{End}')
  expect(screen.getByRole('button', { name: 'February 14, 2026' })).toHaveFocus()
  expect(screen.getByRole('table', { name: 'February 2026' })).toBeVisible()
  await user.keyboard('{PageDown}{Home}')
  await press('March 1, 2026')
  await press('March 7, 2026')
  expect(screen.getByRole('button', { name: '7 days' })).toHaveAttribute('aria-pressed', 'true')
})
