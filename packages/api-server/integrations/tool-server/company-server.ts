// What is known of the company's tool server, and what it offers at this moment.
import type { Means } from '../../means.ts'
import { type ConnectionRow, saveCheck, secretOf } from '../connection.ts'
import { plainText } from '../plain-text.ts'
import type { CompanyMcpConnection, ToolServerCheck } from '../records.ts'
import { type Catalog, catalogOf } from './catalog.ts'
import { type ToolServerAddress, withToolServer } from './connect.ts'
import { type MetricTool, metricToolOf } from './metric-tools.ts'
import { supportToolsOf } from './support-tools.ts'

/** With what the operations were like, so that a changed one is known without asking again. */
export interface KeptCheck extends ToolServerCheck {
  offers: { key: string; schemaHash: string }[]
  /** What was wrong with its latest readings; `metricId` is null for the answer as a whole. */
  answerFaults?: (ToolServerCheck['faults'][number] & { metricId: string | null })[]
  /** None in checks from before metrics were looked for. */
  metrics?: MetricTool | null
}

export const lastCheck = (row: ConnectionRow) => JSON.parse(row.last_check) as KeptCheck
export const urlOf = (row: ConnectionRow) => (JSON.parse(row.configuration) as { url: string }).url

export function companyServerRecord(row: ConnectionRow): CompanyMcpConnection {
  const { offers: _, metrics: __, answerFaults = [], ...check } = lastCheck(row)
  return {
    id: row.id,
    status: check.error ? 'Failed' : 'Active',
    url: urlOf(row),
    hasToken: row.secret !== null,
    lastCheck: {
      ...check,
      faults: [
        ...check.faults,
        ...answerFaults.map(({ metricId, ...fault }) => ({
          ...fault,
          ...(metricId && { metric: metricId }),
        })),
      ],
    },
  }
}

export const addressOf = (services: Means, row: ConnectionRow): ToolServerAddress => ({
  url: urlOf(row),
  token: secretOf(services, row),
})

export async function look({ store }: Means, address: ToolServerAddress) {
  const { name, catalog, isSupport, metricOffer } = await withToolServer(address, async server => {
    const tools = await server.tools()
    return {
      name: plainText(server.name, 160),
      catalog: catalogOf(tools),
      isSupport: supportToolsOf(tools) !== null,
      metricOffer: metricToolOf(tools),
    }
  })
  const { operations } = catalog
  const { metrics } = metricOffer
  const check: KeptCheck = {
    at: store.now().toISOString(),
    error: null,
    server: name,
    capabilities: [
      ...(operations.length ? (['operations'] as const) : []),
      ...(isSupport ? (['support'] as const) : []),
      ...(metrics ? (['metrics'] as const) : []),
    ],
    operations: operations.map(({ contract }) => contract.title),
    faults: [...catalog.faults, ...metricOffer.faults],
    offers: operations.map(({ contract, schemaHash }) => ({ key: contract.key, schemaHash })),
    metrics,
  }
  return { catalog, check }
}

/** Asks the server, and notes what changed since the last check. */
export async function readCatalog(services: Means, row: ConnectionRow): Promise<Catalog> {
  const { catalog, check: looked } = await look(services, addressOf(services, row))
  const { answerFaults } = lastCheck(row)
  const check: KeptCheck = { ...looked, ...(answerFaults && { answerFaults }) }
  const essence = (one: KeptCheck) => JSON.stringify({ ...one, at: '' })
  // Said only then: whoever hears of it reads again.
  if (essence(check) !== essence(lastCheck(row))) saveCheck(services, row, check)
  return catalog
}
