import { openDraft } from './draft.ts'
import { ownDrafts, useOwnKey } from './own-drafts.ts'

/** Why a proposal must change or is rejected, wherever it is shown. A refused decision finds its words again. */
export const decisionWords = ownDrafts<string>('qv:decision-words')

/** What the words are for, where one can ask for changes as well as reject: whoever comes back finds them open. */
export const decisionChoice = ownDrafts<'revise' | 'reject'>('qv:decision-choice')

/** Once a decision was taken, nobody asks for its words any more. */
export function useForgetDecisionWords() {
  const wordsKey = useOwnKey(decisionWords.name)
  const choiceKey = useOwnKey(decisionChoice.name)
  return (actionId: string) => {
    openDraft(decisionWords, wordsKey(actionId)).clear()
    openDraft(decisionChoice, choiceKey(actionId)).clear()
  }
}
