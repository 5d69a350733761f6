// A tool that applies an operation carries the operation's contract in its listing, under this name.
import type { Tool } from '@modelcontextprotocol/sdk/types.js'
import { type OperationContract, operationContractSchema } from '@quorvane/operating-contracts'
import { faultOf } from '../../input-faults.ts'
import { actionHash } from '../../store/canonical-json.ts'
import { hasHidden } from '../plain-text.ts'
import type { ToolServerCheck } from '../records.ts'

export const CONTRACT = 'quorvane/operation'

export interface OfferedOperation {
  contract: OperationContract
  tool: string
  /** Changes with whatever the founder relied on: contract, tool, and what the tool takes. */
  schemaHash: string
}

export interface Catalog {
  operations: OfferedOperation[]
  faults: ToolServerCheck['faults']
}

export function catalogOf(tools: Tool[]): Catalog {
  const catalog: Catalog = { operations: [], faults: [] }
  for (const tool of tools) {
    if (tool._meta?.[CONTRACT] === undefined) continue
    const operation = offeredBy(tool)
    if (Array.isArray(operation))
      catalog.faults.push(...operation.map(fault => ({ tool: tool.name.slice(0, 64), fault })))
    else if (catalog.operations.some(known => known.contract.key === operation.contract.key))
      catalog.faults.push({
        tool: operation.tool,
        fault: 'Another tool offers an operation of the same key.',
      })
    else catalog.operations.push(operation)
  }
  return catalog
}

/** The operation, or what is wrong with it. */
function offeredBy({ name, inputSchema, _meta }: Tool): OfferedOperation | string[] {
  if (!/^[a-z][A-Za-z0-9_]{0,63}$/.test(name))
    return ['The name of the tool must be a lower-case letter, then letters, digits and underscores.']
  const { data: contract, error } = operationContractSchema.safeParse(_meta?.[CONTRACT])
  if (error) return error.issues.map(issue => faultOf({ issues: [issue] }).slice(0, 300))
  if (hasHidden(JSON.stringify(contract))) return ['The contract holds characters that can’t be seen.']
  return { contract, tool: name, schemaHash: actionHash({ contract, name, inputSchema }) }
}
