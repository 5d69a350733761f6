import {
  ACTION_FUNCTION,
  DOM_EVIDENCE_FUNCTION,
  SETTLE_DOCUMENT_FUNCTION,
  STILLNESS_FUNCTION,
} from '../built-scripts/page-scripts.ts'
import type { PreviewAction } from './action.ts'

/** Resolves when fonts are there and two frames have passed. */
export const SETTLE_DOCUMENT_SCRIPT = `(${SETTLE_DOCUMENT_FUNCTION})()`

/** Gives the page's size and its element outline. */
export const DOM_EVIDENCE_SCRIPT = `(${DOM_EVIDENCE_FUNCTION})()`

/** Resolves when nothing has changed or moved for a moment, and soon in any case. */
export const STILLNESS_SCRIPT = `(${STILLNESS_FUNCTION})()`

export const actionScript = (action: PreviewAction): string =>
  `(${ACTION_FUNCTION})(${JSON.stringify(action)})`
