import { readDocument } from '../artifacts/read-document-tool.ts'
import { saveDocument } from '../artifacts/save-document-tool.ts'
import type { Room } from '../conversations/room.ts'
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
  situation: [],
  tools: [readDocument, saveDocument, completeSetup, saveSetupBrief],
}
