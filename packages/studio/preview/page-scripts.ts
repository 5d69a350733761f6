import {
  ACTION_FUNCTION,
  DOM_EVIDENCE_FUNCTION,
  END_POSE_FUNCTION,
  POSE_PAGE_FUNCTION,
  SETTLE_DOCUMENT_FUNCTION,
  STILLNESS_FUNCTION,
  VISIT_PAGE_FUNCTION,
} from '../built-scripts/page-scripts.ts'
import type { PreviewAction } from './action.ts'

/** Resolves when fonts are there and two frames have passed. */
export const SETTLE_DOCUMENT_SCRIPT = `(${SETTLE_DOCUMENT_FUNCTION})()`

/** Gives the page's size and its element outline. */
export const DOM_EVIDENCE_SCRIPT = `(${DOM_EVIDENCE_FUNCTION})()`

/** Resolves when nothing has changed or moved for a moment, and soon in any case. */
export const STILLNESS_SCRIPT = `(${STILLNESS_FUNCTION})()`

/** Scrolls through a long page, so that it shows what waits to be seen; resolves when it is still. */
export const visitPageScript = (mostHeight: number): string => `(${VISIT_PAGE_FUNCTION})(${mostHeight})`

/** Takes what hangs on the window's lower edge to the foot of a picture so high, until the pose is ended. */
export const posePageScript = (height: number): string => `(${POSE_PAGE_FUNCTION})(${height})`
export const END_POSE_SCRIPT = `(${END_POSE_FUNCTION})()`

export const actionScript = (action: PreviewAction): string =>
  `(${ACTION_FUNCTION})(${JSON.stringify(action)})`
