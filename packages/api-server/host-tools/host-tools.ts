import { z } from 'zod'
import { roomOf } from '../conversations/room.ts'
import type { HostToolRecord } from '../turns/records.ts'
import type { AgentTool } from './agent-tool.ts'

/** Every turn asks for them, and writing a schema down takes a while. */
const described = new Map<AgentTool, HostToolRecord>()

function describe(tool: AgentTool): HostToolRecord {
  const known = described.get(tool)
  if (known) return known
  const { name, description, input, readOnly = false } = tool
  const inputSchema = z.toJSONSchema(input, {
    io: 'input',
    // Made for tests; the makers of agents may refuse what the standard doesn't name.
    override: ({ jsonSchema }) => void delete jsonSchema.record,
  })
  const record = { name, description, inputSchema, readOnly }
  described.set(tool, record)
  return record
}

/** The tools of a room's agent as a device offers them to it. */
export const describeHostTools = (kind: string) => roomOf(kind).tools.map(describe)
