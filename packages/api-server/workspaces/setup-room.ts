import { readDocument } from '../artifacts/read-document-tool.ts'
import { saveDocument } from '../artifacts/save-document-tool.ts'
import { readCases } from '../cases/read-cases-tool.ts'
import type { Room } from '../conversations/room.ts'
import { begunInitiatives } from '../initiatives/discussion-handoff.ts'
import { readMetricsTool } from '../insights/read-metrics-tool.ts'
import { readPosthogTool } from '../insights/read-posthog-tool.ts'
import { completeSetup } from './complete-setup-tool.ts'
import { saveSetupBrief } from './setup-briefs.ts'
import { setup } from './setup-instructions.ts'

/** The intake, in which an agent gets to know the company. */
export const setupRoom: Room = {
  kind: 'setup',
  entity: 'mission',
  path: '/initiatives',
  surface: 'company_setup',
  instructions: setup,
  guidance: [],
  situation: [begunInitiatives],
  tools: [
    readDocument,
    saveDocument,
    readMetricsTool,
    readPosthogTool,
    readCases,
    completeSetup,
    saveSetupBrief,
  ],
  readsFolders: true,
}
