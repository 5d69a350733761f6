// What agents have who think about the company as a whole. A tool for them is added here; what belongs to one kind of
// room stands in its definition.
import { readAdsTool } from './ads/read-ads-tool.ts'
import { readDocument } from './artifacts/read-document-tool.ts'
import { saveDocument } from './artifacts/save-document-tool.ts'
import {
  listOperations,
  prepareOperationTool,
  proposeOperationTool,
} from './business-operations/operation-tools.ts'
import { readCases } from './cases/read-cases-tool.ts'
import { readAssets } from './creative/read-assets-tool.ts'
import type { AgentTool } from './host-tools/agent-tool.ts'
import { draftReplyTool, readInboxTool } from './inbox/inbox-tools.ts'
import { readMetricsTool } from './insights/read-metrics-tool.ts'
import { readPosthogTool } from './insights/read-posthog-tool.ts'
import { proposeRuleChange } from './operating-documents/propose-rule-change-tool.ts'
import { readSales } from './sales/read-sales-tool.ts'
import { proposePostTool, readPostsTool } from './social/post-tools.ts'

export const COMPANY_TOOLS: AgentTool[] = [
  readDocument,
  saveDocument,
  proposeRuleChange,
  readMetricsTool,
  readPosthogTool,
  readSales,
  readCases,
  listOperations,
  prepareOperationTool,
  proposeOperationTool,
  readAssets,
  readPostsTool,
  proposePostTool,
  readAdsTool,
  readInboxTool,
  draftReplyTool,
]
