// The metrics that the company's own tool server reads.
import type { Services } from '../context.ts'
import { type ConnectionRow, connectionsOf, saveCheck } from '../integrations/connection.ts'
import { answerOf } from '../integrations/tool-server/ask-once.ts'
import { addressOf, type KeptCheck, lastCheck } from '../integrations/tool-server/company-server.ts'
import { withToolServer } from '../integrations/tool-server/connect.ts'
import { type MetricTool, type ReadingFault, readingsIn } from '../integrations/tool-server/metric-tools.ts'
import { Refusal } from '../refusal.ts'
import type { Store } from '../store/store.ts'
import { comparedPeriod, type MetricQuestion } from './metric-question.ts'

export interface ConnectedMetrics extends MetricTool {
  connection: ConnectionRow
  label: string
  /** Why the server can't be asked now. */
  error: string | null
}

/** As the server offered them when it was last looked at. */
export function connectedMetrics(store: Store, workspaceId: string): ConnectedMetrics | null {
  const [connection] = connectionsOf(store, workspaceId, 'company-mcp')
  if (!connection) return null
  const { metrics, server, error } = lastCheck(connection)
  return metrics ? { ...metrics, connection, label: server || 'Company tool server', error } : null
}

export async function readConnected(
  services: Services,
  { connection, tool }: ConnectedMetrics,
  { granularity: _, comparison, ...question }: MetricQuestion,
) {
  const given = { ...question, comparison: comparedPeriod(question.period, comparison) }
  const answer = await withToolServer(addressOf(services, connection), async server => {
    try {
      const told = await server.call(tool, given, crypto.randomUUID())
      return told.isError ? null : { said: answerOf(told) }
    } catch {
      // Nothing of it is logged: a server can put the token that we sent into its answer.
      return null
    }
  })
  const faults: ReadingFault[] = answer ? [] : [{ metricId: null, fault: 'gave no answer, or an error' }]
  const read = answer && readingsIn(answer.said, question.metricIds, fault => faults.push(fault))
  keepFaults(services, connection, { tool, asked: question.metricIds, faults })
  if (!read) throw new Refusal('BAD_REQUEST', 'The company’s tool server gave no readings that can be read.')
  return { ...read, generatedAt: read.generatedAt ?? services.store.now().toISOString() }
}

const MOST_FAULTS = 50

/** They stand beside the connection, for whoever develops the server, until the same metrics are read rightly. */
function keepFaults(
  services: Services,
  { id, workspace_id }: ConnectionRow,
  { tool, asked, faults }: { tool: string; asked: string[]; faults: ReadingFault[] },
) {
  const connection = connectionsOf(services.store, workspace_id, 'company-mcp').find(one => one.id === id)
  if (!connection) return
  const check = lastCheck(connection)
  const known = check.answerFaults ?? []
  const others = known.filter(({ metricId }) => metricId !== null && !asked.includes(metricId))
  const found = faults.map(one => ({ ...one, tool: tool.slice(0, 64), fault: one.fault.slice(0, 300) }))
  const answerFaults = [...found, ...others].slice(0, MOST_FAULTS)
  if (answerFaults.length || known.length) {
    const next: KeptCheck = { ...check, answerFaults }
    if (JSON.stringify(next) !== JSON.stringify(check)) saveCheck(services, connection, next)
  }
}
