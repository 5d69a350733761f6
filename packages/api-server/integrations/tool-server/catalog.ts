// A tool that applies an operation carries the operation's contract in its listing, under this name.
import type { Tool } from '@modelcontextprotocol/sdk/types.js'
import { type OperationContract, operationContractSchema } from '@quorvane/operating-contracts'
import { actionHash } from '../../decisions/action-hash.ts'
import { faultOf } from '../../refusal.ts'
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
  for (const { name, inputSchema, _meta } of tools) {
    const given = _meta?.[CONTRACT]
    if (given === undefined) continue
    const contract = operationContractSchema.safeParse(given)
    const fault = !/^[a-z][A-Za-z0-9_]{0,63}$/.test(name)
      ? 'The name of the tool must be a lower-case letter, then letters, digits and underscores.'
      : !contract.success
        ? faultOf(contract.error)
        : hasHidden(JSON.stringify(contract.data))
          ? 'The contract holds characters that can’t be seen.'
          : catalog.operations.some(known => known.contract.key === contract.data.key)
            ? 'Another tool offers an operation of the same key.'
            : null
    if (fault || !contract.success)
      catalog.faults.push({ tool: name.slice(0, 64), fault: (fault ?? '').slice(0, 300) })
    else
      catalog.operations.push({
        contract: contract.data,
        tool: name,
        schemaHash: actionHash({ contract: contract.data, name, inputSchema }),
      })
  }
  return catalog
}
