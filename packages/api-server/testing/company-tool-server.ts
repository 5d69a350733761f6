// A company's own tool server for tests: it credits marinas in the company's real database, once for each request key.
import type { Tool } from '@modelcontextprotocol/sdk/types.js'
import type { OperationContract } from '@quorvane/operating-contracts'
import { CONTRACT } from '../integrations/tool-server/catalog.ts'
import { type CompanyDatabase, startCompanyDatabase } from './company-database.ts'
import { startToolServer } from './tool-server.ts'

export const CREDIT_MARINA: OperationContract = {
  schemaVersion: 1,
  key: 'credit_marina',
  title: 'Credit a marina',
  description: 'Adds to the credit that a marina can spend on listings.',
  targetField: 'marina',
  fields: [
    { key: 'marina', label: 'Marina', required: true, type: 'identity' },
    { key: 'cents', label: 'Amount in cents', required: true, type: 'integer', minimum: 1, maximum: 10_000 },
    { key: 'reason', label: 'Reason', required: false, type: 'text', maxLength: 200 },
    { key: 'request', label: 'Request', required: true, type: 'text', maxLength: 64 },
  ],
  effects: ['credit_balance'],
  requestKeyField: 'request',
}

const toolOf = (contract: OperationContract): Tool => ({
  name: contract.key,
  inputSchema: {
    type: 'object',
    properties: Object.fromEntries(contract.fields.map(field => [field.key, {}])),
  },
  _meta: { [CONTRACT]: contract },
})

export async function startCompanyToolServer(database: CompanyDatabase) {
  const state = {
    tools: [toolOf(CREDIT_MARINA)],
    /** The request keys of all calls. */
    calls: [] as string[],
    /** What it does instead of answering "applied". */
    answer: null as (() => Promise<unknown>) | null,
  }
  const credit = async ({ marina, cents, request }: Record<string, unknown>) => {
    const isRepeated = state.calls.includes(String(request))
    state.calls.push(String(request))
    if (!isRepeated)
      await database.run('UPDATE marinas SET credit_cents = credit_cents + $1 WHERE id = $2', [cents, marina])
    return state.answer ? state.answer() : { status: isRepeated ? 'already_applied' : 'applied' }
  }
  const server = await startToolServer({ tools: () => state.tools, answer: (_, given) => credit(given) })
  return { ...server, state, toolOf }
}
export type CompanyToolServer = Awaited<ReturnType<typeof startCompanyToolServer>>

/** Both systems of one company. */
export async function startCompanySystems() {
  const database = await startCompanyDatabase()
  const toolServer = await startCompanyToolServer(database)
  return {
    database,
    toolServer,
    close: () => Promise.all([toolServer.close(), database.close()]),
  }
}
export type CompanySystems = Awaited<ReturnType<typeof startCompanySystems>>
