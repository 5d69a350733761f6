import { join } from 'node:path'
import { readJson } from '../files/json.ts'

/** The export tool's saved canvas arrangement, copied by the import. */
export const CANVAS_STATE_FILE = '.design-canvas.state.json'

/** Handed to the probe unchanged; nothing when it is missing or no JSON. */
export const readCanvasState = (workspaceRoot: string): unknown =>
  readJson(join(workspaceRoot, CANVAS_STATE_FILE))
