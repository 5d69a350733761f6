// What the company's tool server says of each metric that it has, read anew every day. Home, agents and the brief show it,
// so that nothing which somebody looks at in Metrics changes what stands there.
import {
  completedDays,
  DAY_MS,
  dayIn,
  type InsightPeriod,
  type MetricDefinition,
  type MetricReading,
} from '@quorvane/operating-contracts'
import { timezoneOf } from '../account/clock.ts'
import type { Services } from '../context.ts'
import { addressOf } from '../integrations/tool-server/company-server.ts'
import { withToolServer } from '../integrations/tool-server/connect.ts'
import type { Store } from '../store/store.ts'
import { askForMetrics, type ConnectedMetrics, connectedMetrics } from './connected-metrics.ts'
import { meaningOf } from './like-with-like.ts'
import type { InsightSnapshot } from './records.ts'

/** The latest number of a metric, as the metric was defined then. */
export interface DailyNumber {
  source: InsightSnapshot['source']
  definition: MetricDefinition
  period: InsightPeriod
  generatedAt: string
  reading: Pick<MetricReading, 'status' | 'asOf'> & { value: number }
}

interface Row {
  metric_id: string
  /** Another server, or another definition, makes another number. */
  asked_as: string
  asked_at: string
  /** When it was asked for first. */
  since: string
  /** "failed" when the question got no answer at all. */
  answered: MetricReading['status'] | 'failed'
  /** `DailyNumber`; none until there was one. */
  latest: string | null
}

const DAYS = 7
const MOST_AT_ONCE = 32
/** Not every source has yesterday whole at midnight. */
const AGAIN_AFTER_MS = 2 * 60 * 60 * 1000
const MOST_FAILURES = 3
/** Who gave no answer for so long isn't just away. */
const AWAY_MS = 2 * DAY_MS

/** What was asked for longest ago comes first. */
const rowsOf = (store: Store, workspaceId: string) =>
  store.all<Row>('SELECT * FROM daily_numbers WHERE workspace_id = ? ORDER BY asked_at', workspaceId)

export const dailyNumbers = (store: Store, workspaceId: string) =>
  rowsOf(store, workspaceId).flatMap(({ latest }) => (latest ? [JSON.parse(latest) as DailyNumber] : []))

/** Whether the source has one of them whole that it had only in part before. */
export const isWholeSince = (store: Store, workspaceId: string, metricIds: string[], at: string) =>
  rowsOf(store, workspaceId).some(
    row => metricIds.includes(row.metric_id) && row.answered === 'complete' && row.asked_at > at,
  )

/** The company's tool server answered none of the latest questions for its metrics. */
export function isSilent(store: Store, workspaceId: string): boolean {
  const { metrics = [] } = connectedMetrics(store, workspaceId) ?? {}
  const failed = rowsOf(store, workspaceId).flatMap(row => (row.answered === 'failed' ? row.metric_id : []))
  return metrics.length > 0 && metrics.every(({ id }) => failed.includes(id))
}

const periodNow = (store: Store, workspaceId: string) =>
  completedDays(DAYS, store.now(), timezoneOf(store, workspaceId))

/** Reads whatever is due. A source that isn't well is left alone until the next look, which goes on with the others. */
export async function readDailyNumbers(services: Services, workspaceId: string, isStopped = () => false) {
  const { store } = services
  const connected = connectedMetrics(store, workspaceId)
  const questions = connected ? questionsOf(store, workspaceId, connected) : []
  if (!connected || !questions.length) return
  const source = { label: connected.label, system: connected.connection.revision }
  const period = periodNow(store, workspaceId)
  await withToolServer(addressOf(services, connected.connection), async server => {
    // One question tells whether it is well again.
    let failures = isSilent(store, workspaceId) ? MOST_FAILURES - 1 : 0
    for (const definitions of questions) {
      const result = await askForMetrics(services, server, connected, {
        metricIds: definitions.map(({ id }) => id),
        period,
        filters: {},
        granularity: 'day',
        comparison: { mode: 'none' },
      })
      if (isStopped()) return
      store.write(touch => {
        keepNumbers(store, workspaceId, { source, period, definitions, result })
        if (result) touch({ workspaceId, entity: 'metric' })
      })
      failures = result ? 0 : failures + 1
      if (failures === MOST_FAILURES) return
    }
  })
}

/**
 * The metrics that are due, as many together as can be. What failed is asked for alone: one metric that breaks an answer,
 * or makes it too slow, keeps no other from being read.
 */
function questionsOf(store: Store, workspaceId: string, { connection, metrics }: ConnectedMetrics) {
  const timezone = timezoneOf(store, workspaceId)
  const now = store.now()
  const rows = rowsOf(store, workspaceId)
  const due = metrics.filter(metric => {
    const row = rows.find(one => one.metric_id === metric.id)
    if (!row || row.asked_as !== askedAs(connection.revision, metric)) return true
    if (row.answered === 'failed' && now.getTime() - heardAt(row) < AWAY_MS) return true
    const askedAt = new Date(row.asked_at)
    const isFresh = row.answered === 'complete' || now.getTime() - askedAt.getTime() < AGAIN_AFTER_MS
    return !isFresh || dayIn(askedAt, timezone) !== dayIn(now, timezone)
  })
  const failed = rows.filter(row => row.answered === 'failed').map(row => row.metric_id)
  const together = due.filter(({ id }) => !failed.includes(id))
  const groups: MetricDefinition[][] = []
  while (together.length) groups.push(together.splice(0, MOST_AT_ONCE))
  return [
    ...groups,
    ...failed.map(id => due.filter(metric => metric.id === id)).filter(({ length }) => length),
  ]
}

const heardAt = ({ latest, since }: Row) =>
  Date.parse(latest ? (JSON.parse(latest) as DailyNumber).generatedAt : since)

const askedAs = (system: string | null | undefined, metric: MetricDefinition) =>
  `${system} ${meaningOf(metric)}`

type Told = Pick<InsightSnapshot, 'source' | 'definitions'> & {
  period: InsightPeriod
  result: InsightSnapshot['result'] | null
}

/** A metric that has no number now keeps the one that it had, which says of when it is. */
function keepNumbers(store: Store, workspaceId: string, { source, period, definitions, result }: Told) {
  const at = store.now().toISOString()
  for (const definition of definitions) {
    const { value, status, asOf } = result?.readings.find(one => one.metricId === definition.id) ?? {}
    const latest = {
      source,
      definition,
      period,
      generatedAt: result?.generatedAt,
      reading: { value, status, asOf },
    }
    store.run(
      `INSERT INTO daily_numbers (workspace_id, metric_id, since, asked_as, asked_at, answered, latest)
       VALUES (?, ?, ?, ?, ?, ?, ?) ON CONFLICT DO UPDATE SET asked_as = excluded.asked_as, asked_at = excluded.asked_at,
         answered = excluded.answered, latest = ifnull(excluded.latest, latest)`,
      workspaceId,
      definition.id,
      at,
      askedAs(source.system, definition),
      at,
      status ?? (result ? 'unavailable' : 'failed'),
      typeof value === 'number' ? JSON.stringify(latest) : null,
    )
  }
}

/** Who looks at the same days of everyone asks the same question: its answer is as good, and newer. */
export function shareWithDaily(
  store: Store,
  workspaceId: string,
  { source, query, definitions, result }: Omit<InsightSnapshot, 'id' | 'capturedAt'>,
) {
  const period = periodNow(store, workspaceId)
  const isSame = (['start', 'end'] as const).every(
    key => Date.parse(query.period[key]) === Date.parse(period[key]),
  )
  if (!isSame || Object.keys(query.filters).length) return
  const ids = connectedMetrics(store, workspaceId)?.metrics.map(({ id }) => id) ?? []
  const connected = definitions.filter(({ id }) => ids.includes(id))
  keepNumbers(store, workspaceId, { source, period, definitions: connected, result })
}
