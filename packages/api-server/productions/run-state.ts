import type { CreativeRunState } from './records.ts'

export interface RunFacts {
  isPaused: boolean
  /** Its agent takes a turn. */
  isAtWork: boolean
  /** There are takes to look at. */
  hasFootage: boolean
  /** A paid video or an allowance waits for the founder's yes. */
  waitsForYes: boolean
  isGenerating: boolean
  isRendering: boolean
  /** A cut of a current version was accepted. */
  hasFinalCut: boolean
}

/** Where a run stands follows from its records, so that no crash can leave it standing elsewhere. */
export function runState(facts: RunFacts): CreativeRunState {
  if (facts.isPaused) return 'paused'
  if (facts.isAtWork) return facts.hasFootage ? 'reviewing' : 'planning'
  if (facts.waitsForYes) return 'awaiting_approval'
  if (facts.isGenerating) return 'generating'
  if (facts.isRendering) return 'rendering'
  return facts.hasFinalCut ? 'ready' : 'needs_attention'
}
