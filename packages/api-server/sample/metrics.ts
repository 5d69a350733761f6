/*
 * Makes up six weeks of company figures by formula and has the Library agent record them. Each
 * metric's `read` turns a day into a reading or null; the readings go into one automation
 * conversation, and the answers supply the metric ids. Those ids are then used to pin metrics and
 * refresh the insights, and are returned for the observations. No chance is involved, but the
 * dates follow the scene's clock.
 */
import { completedDays } from '@quorvane/operating-contracts'
import { calls } from './sample-agent.ts'
import { DAY, HOUR, says, type WorkspaceScene } from './scene.ts'

const DAYS = 42
/**
 * In days ago. Day 18 itself already counts as released, as the formulas compare with `>`.
 */
const RELEASED = 18

/** Quiet on Mondays, busy on Fridays, and the same on every machine. */
const bookingsOn = (day: Date) =>
  26 + [14, 0, 2, 5, 9, 17, 20][day.getUTCDay()]! + ((day.getUTCDate() * 7) % 5)

interface Kept {
  label: string
  description: string
  format: 'count' | 'currency' | 'percentage'
  aggregation: 'snapshot' | 'total' | 'average'
  goodDirection: 'up' | 'down'
  group: string
  currency?: string
  source: string
  /** So many days ago. */
  read(ago: number, day: Date): { value: number; numerator?: number; denominator?: number } | null
}

/**
 * A percentage with one decimal: 18 of 47 gives 383 / 10 = 38.3. The denominator must not be zero;
 * the callers below pass at least 26 bookings or 4 payments.
 */
const share = (numerator: number, denominator: number) => ({
  value: Math.round((1000 * numerator) / denominator) / 10,
  numerator,
  denominator,
})

const METRICS = {
  bookings: {
    label: 'Bookings',
    description: 'Berths booked, walk-ins left out.',
    format: 'count',
    aggregation: 'total',
    goodDirection: 'up',
    group: 'Boaters',
    source: 'Booking records',
    // A Friday the 12th gives 26 + 17 + (84 % 5 = 4) = 47.
    read: (_, day) => ({ value: bookingsOn(day) }),
  },
  paidEarly: {
    label: 'Paid before arrival',
    description: 'Bookings that were paid by card before the boat came in.',
    format: 'percentage',
    aggregation: 'average',
    goodDirection: 'up',
    group: 'Boaters',
    source: 'Payout list',
    read(ago, day) {
      const all = bookingsOn(day)
      // 9% before the release, then 20% on day 18, rising by 2.4 points a day to 63.2% today.
      const part = ago > RELEASED ? 0.09 : 0.2 + 0.024 * (RELEASED - ago)
      return share(Math.round(all * part), all)
    },
  },
  refunds: {
    label: 'Refunded payments',
    description: 'Card payments that were given back.',
    format: 'percentage',
    aggregation: 'average',
    goodDirection: 'down',
    group: 'Money',
    source: 'Payout list',
    read(ago) {
      const payments = ago > RELEASED ? 4 : 8 + RELEASED - ago
      // One refund on each of the last eight days and on day 15. Today that is 1 of 26, or 3.8%,
      // above the limit of 3 set in observations.ts.
      return share(Number(ago < 8 || ago === 15), payments)
    },
  },
  marinas: {
    label: 'Paying marinas',
    description: 'Marinas with a running contract.',
    format: 'count',
    aggregation: 'snapshot',
    goodDirection: 'up',
    group: 'Company',
    source: 'Contracts',
    // One reading a week: days 36, 29 and 22 give 59, day 15 gives 60, days 8 and 1 give 61.
    read: ago => (ago % 7 === 1 ? { value: ago > 20 ? 59 : ago > 10 ? 60 : 61 } : null),
  },
  revenue: {
    label: 'Monthly revenue',
    description: 'What running contracts bring in a month, without tax.',
    format: 'currency',
    currency: 'EUR',
    aggregation: 'snapshot',
    goodDirection: 'up',
    group: 'Money',
    source: 'Contracts',
    // Uses the same steps as the marinas, at 49 each, so change both together.
    read: ago => (ago % 7 === 1 ? { value: 49 * (ago > 20 ? 59 : ago > 10 ? 60 : 61) } : null),
  },
} satisfies Record<string, Kept>

export type MetricIds = Record<keyof typeof METRICS, string>

/** The Library agent has kept the company's numbers for six weeks. */
export async function sampleMetrics({
  founder,
  agent,
  clock,
  workspaceSlug,
}: WorkspaceScene): Promise<MetricIds> {
  clock.minutesAgo(10 * HOUR)
  const { automations } = await founder.listAutomations({ workspaceSlug })
  // Found by its exact name, so this automation has to exist beforehand.
  const library = automations.find(({ config }) => config.name === 'Library')!
  const { runId } = await founder.runAutomation({ workspaceSlug, id: library.id })
  const { conversationId } = await founder.getAutomationConversation({ workspaceSlug, runId })
  const now = clock.now().getTime()
  const ids: Partial<MetricIds> = {}
  for (const [name, { read, source, ...metric }] of Object.entries<Kept>(METRICS)) {
    // Runs from day 41 to day 0, oldest first; days without a reading drop out.
    const readings = Array.from({ length: DAYS }, (_, past) => DAYS - 1 - past).flatMap(ago => {
      const day = new Date(now - ago * DAY * 60_000)
      const value = read(ago, day)
      return value
        ? [calls('record_reading', { metric, source, observedAt: day.toISOString(), ...value })]
        : []
    })
    // Relies on at least one reading per metric.
    const [first] = (await agent.reports(conversationId, ...readings)) as { metricId: string }[]
    ids[name as keyof MetricIds] = first!.metricId
  }
  await agent.reports(
    conversationId,
    says(
      'The numbers of last week are on record. The company profile still holds; nothing else was out of date.',
    ),
  )
  await agent.ends(conversationId)
  for (const metricId of [ids.paidEarly!, ids.bookings!, ids.marinas!])
    await founder.pinInsight({ workspaceSlug, metricId, pinned: true })
  clock.minutesAgo(6 * HOUR)
  const metricIds = Object.values(ids)
  const period = completedDays(7, clock.now(), 'Europe/Copenhagen')
  await founder.refreshInsights({
    workspaceSlug,
    group: 'All',
    query: { metricIds, period, comparison: { mode: 'previous_period' } },
  })
  return ids as MetricIds
}
