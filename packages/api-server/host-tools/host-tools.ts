import { z } from 'zod'
import { readDocument } from '../artifacts/read-document-tool.ts'
import { saveDocument } from '../artifacts/save-document-tool.ts'
import { proposeBuild } from '../builds/propose-build-tool.ts'
import {
  listOperations,
  prepareOperationTool,
  proposeOperationTool,
} from '../business-operations/operation-tools.ts'
import { readCases } from '../cases/read-cases-tool.ts'
import { reportCase } from '../cases/report-case-tool.ts'
import type { ConversationKind } from '../conversations/rooms.ts'
import { requestDesign } from '../designs/request-design-tool.ts'
import { updateInitiative } from '../initiatives/update-initiative-tool.ts'
import { readMetricsTool } from '../insights/read-metrics-tool.ts'
import { recordReading } from '../insights/record-reading-tool.ts'
import { planObservation } from '../observations/plan-observation-tool.ts'
import { reportCheck } from '../observations/report-check-tool.ts'
import { proposeRuleChange } from '../operating-documents/propose-rule-change-tool.ts'
import { readSales } from '../sales/read-sales-tool.ts'
import { saveAudienceTool, saveLeadTool } from '../sales/save-sales-tools.ts'
import { proposePostTool, readPostsTool } from '../social/post-tools.ts'
import { saveSupportNotes } from '../support-notes/save-support-notes-tool.ts'
import { proposePlanChange } from '../work/propose-plan-change-tool.ts'
import { proposePlan } from '../work/propose-plan-tool.ts'
import { saveGoal } from '../work/save-goal-tool.ts'
import { saveTask } from '../work/save-task-tool.ts'
import { completeSetup } from '../workspaces/complete-setup-tool.ts'
import { saveSetupBrief } from '../workspaces/setup-briefs.ts'
import type { AgentTool } from './agent-tool.ts'

export const HOST_TOOLS: AgentTool[] = [
  readDocument,
  saveDocument,
  updateInitiative,
  saveTask,
  saveGoal,
  proposePlan,
  proposePlanChange,
  proposeBuild,
  proposeRuleChange,
  requestDesign,
  completeSetup,
  saveSetupBrief,
  saveSupportNotes,
  readMetricsTool,
  recordReading,
  planObservation,
  reportCheck,
  readSales,
  saveLeadTool,
  saveAudienceTool,
  readCases,
  reportCase,
  listOperations,
  prepareOperationTool,
  proposeOperationTool,
  readPostsTool,
  proposePostTool,
]

export const hostToolsOf = (kind: ConversationKind) => HOST_TOOLS.filter(tool => tool.kinds.includes(kind))

export interface HostToolRecord {
  name: string
  description: string
  /** JSON schema of an object. */
  inputSchema: Record<string, unknown>
  readOnly: boolean
}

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
export const describeHostTools = (kind: ConversationKind) => hostToolsOf(kind).map(describe)
