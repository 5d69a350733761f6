// What is known of the company's tool server, and what it offers at this moment.
import type { Means } from '../../means.ts'
import { isAlike, saveCheck } from '../checks.ts'
import { type ConnectionRow, connectionsOf, secretOf, statusOf } from '../connection.ts'
import { noticeFor } from '../notice.ts'
import { plainText } from '../plain-text.ts'
import type { CompanyMcpConnection, ToolServerCheck } from '../records.ts'
import { type Catalog, catalogOf } from './catalog.ts'
import { type ToolServerAddress, withToolServer } from './connect.ts'
import { type MetricTool, metricToolOf } from './metric-tools.ts'
import { supportToolsOf } from './support-tools.ts'

export interface AnswerFault {
  tool: string
  fault: string
  /** The one metric or conversation that it is about; null for the answer as a whole. */
  of: string | null
  /** The conversation came in all the same. */
  isRead?: true
}

/** With what the operations were like, so that a changed one is known without asking again. */
export interface KeptCheck extends ToolServerCheck {
  offers: { key: string; schemaHash: string }[]
  /** What was wrong with its latest answers. */
  answerFaults?: AnswerFault[]
  /** None in checks from before metrics were looked for. */
  metrics?: MetricTool | null
}

export const lastCheck = (row: ConnectionRow) => JSON.parse(row.last_check) as KeptCheck
export const urlOf = (row: ConnectionRow) => (JSON.parse(row.configuration) as { url: string }).url

export function companyServerRecord(row: ConnectionRow): CompanyMcpConnection {
  const { offers: _, metrics, answerFaults = [], ...check } = lastCheck(row)
  return {
    id: row.id,
    status: statusOf(row),
    url: urlOf(row),
    hasToken: row.secret !== null,
    lastCheck: {
      ...check,
      faults: [
        ...check.faults,
        ...answerFaults.map(({ of, isRead: _, ...fault }) => ({
          ...fault,
          ...(of && { [fault.tool === metrics?.tool ? 'metric' : 'conversation']: of }),
        })),
      ],
    },
  }
}

export const addressOf = (services: Means, row: ConnectionRow): ToolServerAddress => ({
  url: urlOf(row),
  token: secretOf(services, row),
  notice: noticeFor(services, row),
})

/** Looks at what the server offers. What was wrong with its answers stays known: no look can tell whether it is. */
export async function look({ store }: Means, workspaceId: string, address: ToolServerAddress) {
  const { name, catalog, supportOffer, metricOffer, tools } = await withToolServer(address, async server => {
    const tools = await server.tools()
    return {
      name: plainText(server.name, 160),
      catalog: catalogOf(tools),
      supportOffer: supportToolsOf(tools),
      metricOffer: metricToolOf(tools),
      tools: new Set(tools.map(({ name }) => name.slice(0, 64))),
    }
  })
  const { operations } = catalog
  const { metrics } = metricOffer
  const known = connectionsOf(store, workspaceId, 'company-mcp').find(row => urlOf(row) === address.url)
  const answerFaults = known && lastCheck(known).answerFaults?.filter(({ tool }) => tools.has(tool))
  const check: KeptCheck = {
    at: store.now().toISOString(),
    error: null,
    server: name,
    capabilities: [
      ...(operations.length ? (['operations'] as const) : []),
      ...(supportOffer.support ? (['support'] as const) : []),
      ...(metrics ? (['metrics'] as const) : []),
    ],
    operations: operations.map(({ contract }) => contract.title),
    faults: [...catalog.faults, ...supportOffer.faults, ...metricOffer.faults],
    offers: operations.map(({ contract, schemaHash }) => ({ key: contract.key, schemaHash })),
    metrics,
    ...(answerFaults && { answerFaults }),
  }
  return { catalog, check }
}

/** Asks the server, and notes what changed since the last check. */
export async function readCatalog(services: Means, row: ConnectionRow): Promise<Catalog> {
  const { catalog, check } = await look(services, row.workspace_id, addressOf(services, row))
  // Said only then: whoever hears of it reads again.
  if (!isAlike(check, lastCheck(row))) saveCheck(services, row, check)
  return catalog
}
