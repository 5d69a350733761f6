import { openDraft } from './draft.ts'
import { ownDrafts, useOwnKey } from './own-drafts.ts'

/** Why a proposal must change or is rejected, wherever it is shown. A refused decision finds its words again. */
export const decisionWords = ownDrafts<string>('qv:decision-words')

/** Once a decision was taken, nobody asks for its words any more. */
export function useForgetDecisionWords() {
  const keyOf = useOwnKey(decisionWords.name)
  return (actionId: string) => openDraft(decisionWords, keyOf(actionId)).clear()
}
