// The metrics that the company's own tool server reads.
import type { Services } from '../context.ts'
import { type ConnectionRow, connectionsOf } from '../integrations/connection.ts'
import { answerOf } from '../integrations/tool-server/ask-once.ts'
import { addressOf, lastCheck } from '../integrations/tool-server/company-server.ts'
import { withToolServer } from '../integrations/tool-server/connect.ts'
import { type MetricTool, metricAnswer } from '../integrations/tool-server/metric-tools.ts'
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
      return told.isError ? null : (metricAnswer.safeParse(answerOf(told)).data ?? null)
    } catch {
      // Nothing of it is logged: a server can put the token that we sent into its answer.
      return null
    }
  })
  if (!answer)
    throw new Refusal('BAD_REQUEST', 'The company’s tool server gave no readings that can be read.')
  return answer
}
