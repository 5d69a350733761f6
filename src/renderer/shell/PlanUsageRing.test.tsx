import { render, screen, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test } from 'vitest'
import { PlanUsageRing } from './PlanUsageRing.tsx'
import { ringFor } from './plan-usage.ts'

const window = (label: string, usedPercent: number, resetsAt: string | null = null) => ({
  label,
  usedPercent,
  resetsAt,
})

test('the ring speaks for the fullest window of either plan', async () => {
  const usage = {
    claude: {
      windows: [window('current', 40, new Date(2026, 2, 10, 15, 5).toISOString()), window('weekly', 76)],
    },
    codex: { windows: [window('Opus', 112)] },
  }
  expect(ringFor(usage)).toEqual({ percent: 112, tone: 'crit' })
  expect(ringFor({ ...usage, codex: null })).toEqual({ percent: 76, tone: 'amb' })
  render(<PlanUsageRing usage={usage} />)
  await userEvent.click(screen.getByRole('button', { name: 'Plan usage, 112% used' }))
  const plans = within(screen.getByRole('dialog', { name: 'Plan usage' }))
  expect(plans.getByText('Current window').parentElement).toHaveTextContent(
    'Current windowResets Tue 3:05 PM40%',
  )
  expect(plans.getByText('Opus').parentElement).toHaveTextContent('OpusReset time unknown112%')
})

test('nothing read yet', async () => {
  render(<PlanUsageRing usage={{ claude: null, codex: null }} />)
  await userEvent.click(screen.getByRole('button', { name: 'Plan usage' }))
  expect(screen.getAllByText('No reading yet')).toHaveLength(2)
})
