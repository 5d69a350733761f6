import type { AutomationList, AutomationRecord } from '@quorvane/api-server'
import { screen, within } from '@testing-library/react'
import { expect, it } from 'vitest'
import { renderScreen } from '../../testing/render-screen.tsx'
import { Brief } from './Brief.tsx'

const common = { version: 2, engine: 'claude', model: 'claude-opus-5-5', guidance: 'Write it.' } as const
const agent = (id: string, brief: object) =>
  ({
    id,
    config: { ...common, name: 'Brief', kind: 'scheduled', cronExpression: '0 7 * * *', brief },
    status: 'Active',
    recentRuns: [],
  }) as unknown as AutomationRecord
const automations = [
  agent('daily', { version: 1, cadence: 'daily', times: ['07:00'], email: true }),
  agent('weekly', { version: 1, cadence: 'weekly', day: 'monday', time: '08:00', email: true }),
]
const briefs = [
  { id: 'b2', at: '2026-03-09T08:00:00Z', cadence: 'weekly' as const },
  { id: 'b1', at: '2026-03-08T07:00:00Z', cadence: 'daily' as const },
]

const open = (route: string, list = briefs) =>
  renderScreen(
    <Brief />,
    {
      listAutomations: { automations } as unknown as AutomationList,
      listBriefs: list,
      getBrief: ({ id }: { id?: string }) => {
        const brief = id ? list.find(one => one.id === id) : list[0]
        return brief ? { ...brief, text: 'Two harbours **wait**.' } : null
      },
    },
    { route, path: '/brief/:briefId?' },
  )

it('shows the latest, the others beside it, and leads to the agent that wrote it', async () => {
  const { user, address } = open('/brief')
  expect(await screen.findByText('wait')).toBeVisible()
  expect(screen.getByRole('heading', { level: 1 })).toHaveTextContent('Weekly brief')
  const earlier = await screen.findByRole('region', { name: 'Previous briefs' })
  expect(within(earlier).getAllByRole('link')).toHaveLength(1)
  expect(within(earlier).getByRole('link')).toHaveAttribute('href', '/brief/b1')
  await user.click(await screen.findByRole('link', { name: 'Brief settings' }))
  expect(address()).toBe('/automations/weekly')
})

it('says when a brief is gone, and still lists the others', async () => {
  open('/brief/gone')
  expect(await screen.findByText('This brief no longer exists.')).toBeVisible()
  expect(screen.getByRole('link', { name: 'Latest brief' })).toHaveAttribute('href', '/brief')
  const earlier = await screen.findByRole('region', { name: 'Previous briefs' })
  expect(within(earlier).getAllByRole('link')).toHaveLength(2)
})

it('says when the first one comes', async () => {
  open('/brief', [])
  expect(await screen.findByText(/^No brief yet/)).toBeVisible()
})
