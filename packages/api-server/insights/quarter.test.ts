// Three months of a company whose source has each day whole at six in the morning, and offers other metrics in between.
import { completedDays, type InsightPeriod, insightQuery, periodOf } from '@quorvane/operating-contracts'
import { expect, it } from 'vitest'
import { METRICS } from '../integrations/tool-server/metric-tools.ts'
import { calls } from '../sample/sample-agent.ts'
import { founderAtWork } from '../testing/founder-at-work.ts'
import { measureOf, observationOfMeasures } from '../testing/observation-config.ts'
import { startToolServer } from '../testing/tool-server.ts'
import { measureUnasked } from './keep-measured.ts'

const HOUR_MS = 3_600_000
const DAY_MS = 24 * HOUR_MS
const BEGIN = Date.parse('2026-01-05T00:00:00Z')
const CHANGE = BEGIN + 45 * DAY_MS

const offeredAt = (now: number) =>
  (now < CHANGE ? ['visits', 'calls', 'sales'] : ['visits', 'answered calls', 'sales', 'returns']).map(
    id => ({
      id,
      label: id,
      format: 'count',
      group: id === 'sales' ? 'Money' : 'Reach',
    }),
  )

/** What the company counted: yesterday is half there until six. */
function countedIn({ start, end }: InsightPeriod, id: string, now: number): number {
  let sum = 0
  for (let day = Date.parse(start); day < Math.min(Date.parse(end), now); day += DAY_MS)
    sum += (day / DAY_MS) * id.length * (now < day + 30 * HOUR_MS ? 1 : 2)
  return sum
}

const days = (count: number, now: Date) => ({ period: completedDays(count, now, 'UTC') })
/** Every way to look at Metrics, each day another one. */
const LOOKS: ((now: Date) => object)[] = [
  now => days(30, now),
  now => ({ ...days(7, now), metricIds: ['sales'] }),
  now => ({ period: periodOf({ from: `${month(now)}-01`, to: `${month(now)}-28` }, 'UTC') }),
  () => ({ period: periodOf({ from: '2025-01-01', to: '2025-01-31' }, 'UTC') }),
  now => ({ ...days(7, now), filters: { plan: 'paid' } }),
  now => ({ ...days(90, now), metricIds: ['visits'], comparison: { mode: 'previous_year' } }),
]
const month = (now: Date) => now.toISOString().slice(0, 7)

it.each([
  ['every day in another way', true],
  ['never', false],
])(
  'shows what the source has when the founder looks at Metrics %s',
  { timeout: 120_000 },
  async (_, looks) => {
    let now = BEGIN
    const desk = await startToolServer({
      tools: () => [
        { name: 'read', inputSchema: { type: 'object' }, _meta: { [METRICS]: { metrics: offeredAt(now) } } },
      ],
      async answer(_, given) {
        const { metricIds, period, filters } = given as {
          metricIds: string[]
          period: InsightPeriod
          filters: object
        }
        const share = Object.keys(filters).length ? 0.5 : 1
        const status = now < Date.parse(period.end) + 6 * HOUR_MS ? 'partial' : 'complete'
        return {
          generatedAt: new Date(now).toISOString(),
          readings: metricIds.map(metricId => ({
            metricId,
            value: share * countedIn(period, metricId, now),
            status,
          })),
        }
      },
    })
    const at = await founderAtWork({ now: () => new Date(now) })
    const { founder, workspace, services } = at
    const own = { workspaceSlug: at.workspaceSlug }
    const look = (query: object) => {
      const metricIds = offeredAt(now).map(({ id }) => id)
      return founder.refreshInsights({
        ...own,
        query: insightQuery.parse({ metricIds, ...query }),
        group: 'All',
      })
    }
    const week = () => days(7, new Date(now)).period
    const expected = () => offeredAt(now).map(({ id }) => [id, countedIn(week(), id, now)])
    const home = async () =>
      (await founder.listLatestReadings(own)).map(({ metricId, value }) => [metricId, value])
    try {
      const { url, token } = desk
      await founder.saveCompanyMcpConnection({ workspaceId: workspace.id, url, token })
      for (let day = BEGIN; day < BEGIN + 91 * DAY_MS; day += DAY_MS) {
        now = day
        if (day === CHANGE) await founder.checkCompanyMcpConnection({ workspaceId: workspace.id })
        for (const hours of [0.1, 8.2]) {
          now = day + hours * HOUR_MS
          await measureUnasked(services, workspace.id)
        }
        now = day + 9 * HOUR_MS
        expect(await home()).toEqual(expected())
        if (!looks) continue
        await founder.catchUpInsights(own)
        const { snapshot } = await founder.getInsights(own)
        for (const { metricId, value } of snapshot?.result.readings ?? [])
          expect([new Date(now), metricId, value]).toEqual([
            new Date(now),
            metricId,
            countedIn(snapshot!.query.period, metricId, now),
          ])
        await look(LOOKS[(day / DAY_MS) % LOOKS.length]!(new Date(now)))
        expect(await home()).toEqual(expected())
      }
      const { result } = await look({ period: week() })
      expect(result.readings.map(({ metricId, value }) => [metricId, value])).toEqual(expected())

      const { sessionId } = await founder.startMission({ ...own, objective: 'Count' })
      const [told] = (await at.agent.reports(sessionId, calls('read_metrics', {}))) as [
        { latest: { value: number }[] },
      ]
      expect(told.latest.map(({ value }) => value)).toEqual(expected().map(([, value]) => value))
      const config = observationOfMeasures([measureOf({ metricId: 'returns' })])
      const { id } = await founder.saveObservation({ ...own, config })
      await founder.checkObservation({ ...own, id })
      const { currentRun } = await founder.getObservation({ ...own, id })
      const { turn } = await founder.claimRunnerWork({ executionId: currentRun!.id, deviceId: 'sample' })
      expect(turn!.situation).toContain(`"value":${countedIn(week(), 'returns', now)},`)
    } finally {
      await at.close()
      await desk.close()
    }
  },
)
