// The metrics that the company's own tool server reads.
import type { Services } from '../context.ts'
import { type ConnectionRow, connectionsOf } from '../integrations/connection.ts'
import { keepFaults } from '../integrations/tool-server/answer-faults.ts'
import { ask } from '../integrations/tool-server/ask-once.ts'
import { addressOf, lastCheck } from '../integrations/tool-server/company-server.ts'
import { type ToolServer, withToolServer } from '../integrations/tool-server/connect.ts'
import { type MetricTool, type ReadingFault, readingsIn } from '../integrations/tool-server/metric-tools.ts'
import { Refusal } from '../refusal.ts'
import type { Store } from '../store/store.ts'
import { unlikeLength } from './like-with-like.ts'
import { comparedPeriod, type MetricQuestion } from './metric-question.ts'

export interface ConnectedMetrics extends MetricTool {
  connection: ConnectionRow
  label: string
  /** It can't be asked before the founder gives it another token. */
  isRefused: boolean
}

/** As the server offered them when it was last looked at. */
export function connectedMetrics(store: Store, workspaceId: string): ConnectedMetrics | null {
  const [connection] = connectionsOf(store, workspaceId, 'company-mcp')
  if (!connection) return null
  const { metrics, server, refused = false } = lastCheck(connection)
  return metrics
    ? { ...metrics, connection, label: server || 'Company tool server', isRefused: refused }
    : null
}

export async function readConnected(
  services: Services,
  connected: ConnectedMetrics,
  question: MetricQuestion,
) {
  const read = await withToolServer(addressOf(services, connected.connection), server =>
    askForMetrics(services, server, connected, question),
  )
  if (!read) throw new Refusal('BAD_REQUEST', 'The company’s tool server gave no readings that can be read.')
  return read
}

/** What the server says; null when none of it can be read, which then stands beside its connection. */
export async function askForMetrics(
  services: Services,
  server: ToolServer,
  { connection, tool, metrics }: ConnectedMetrics,
  { granularity: _, comparison, ...question }: MetricQuestion,
) {
  // All of them, always: whoever writes the server need not ask which are there.
  const given = {
    ...question,
    splits: question.splits ?? {},
    records: question.records ?? {},
    comparison: comparedPeriod(question.period, comparison),
  }
  const answer = await ask(server, tool, given)
  const faults: ReadingFault[] = 'fault' in answer ? [{ of: null, fault: answer.fault }] : []
  const read =
    'said' in answer ? readingsIn(answer.said, question.metricIds, fault => faults.push(fault)) : null
  keepFaults(services, connection, { tool, asked: question.metricIds, faults })
  if (!read) return null
  return {
    generatedAt: read.generatedAt ?? services.store.now().toISOString(),
    readings: read.readings.map(reading => {
      const { metricId, comparison } = reading
      const metric = metrics.find(one => one.id === metricId)!
      const note = comparison && unlikeLength(metric, question.period, comparison.period)
      return note ? { ...reading, comparison: { ...comparison, status: 'partial' as const, note } } : reading
    }),
  }
}
