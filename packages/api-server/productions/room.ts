import { generateMediaAction } from '@quorvane/operating-contracts'
import { readDocument } from '../artifacts/read-document-tool.ts'
import type { Room } from '../conversations/room.ts'
import { readAssets } from '../creative/read-assets-tool.ts'
import { changedPlaces } from '../programs/posted-to.ts'
import { turnedDown } from '../programs/turned-down.ts'
import { generateTakeTool } from './generate-take-tool.ts'
import { production } from './instructions.ts'
import { lookAtVideoTool } from './look-at-video-tool.ts'
import { renderCutTool } from './render-cut-tool.ts'
import { reviewVideoTool } from './review-video-tool.ts'
import { runById } from './run.ts'
import { saveCandidateTool } from './save-candidate-tool.ts'
import { productionSituation } from './situation.ts'

/** The agent works for itself here; the founder sees its takes and cuts, and what waits for a yes. */
export const productionRoom: Room = {
  kind: 'production',
  entity: 'mission',
  path: '/video/runs',
  waits: true,
  instructions: production,
  guidance: ['decision-rules', 'write-for-customers'],
  situation: [productionSituation, changedPlaces, turnedDown],
  tools: [
    readDocument,
    readAssets,
    saveCandidateTool,
    generateTakeTool,
    lookAtVideoTool,
    reviewVideoTool,
    renderCutTool,
  ],
  // Nobody writes to its agent: a no is all that it would ever hear of the take that it waits for.
  goesOnFrom: ({ type, rejection_reason: why }) => type === generateMediaAction.type || !!why,
  mayBegin: (store, { id }) => runById(store, id)?.paused === 0,
  // Nobody writes to its agent, or chooses its model.
  wayOn: () => ({ again: 'Resume the production to go on.', withOtherModel: null }),
}
