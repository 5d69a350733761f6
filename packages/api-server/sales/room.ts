import { readDocument } from '../artifacts/read-document-tool.ts'
import { saveDocument } from '../artifacts/save-document-tool.ts'
import type { Room } from '../conversations/room.ts'
import { sales } from './instructions.ts'
import { readSales } from './read-sales-tool.ts'
import { salesContext } from './sales-context.ts'
import { pipelineOf } from './sales-record.ts'
import { saveAudienceTool } from './save-audience-tool.ts'
import { saveLeadTool } from './save-lead-tool.ts'

/** The sales agent's words stand beside the record that they are about. */
export const salesRoom: Room = {
  kind: 'sales',
  entity: 'sales',
  path: '/sales',
  shownWithSubject: true,
  instructions: sales,
  guidance: ['write-for-customers'],
  situation: [salesContext],
  tools: [readDocument, saveDocument, readSales, saveLeadTool, saveAudienceTool],
  // The talk about all audiences stands beside their list: by that address its news count as read.
  ended: (store, { workspace_id, subject_id }) => ({
    route: subject_id === pipelineOf(store, workspace_id).id ? '/sales?tab=audiences' : undefined,
  }),
}
