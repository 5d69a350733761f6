import { useEffect } from 'react'
import type { QueueItem } from '../decision-queue.model.ts'
import { openDraft } from './draft.ts'
import { ownDrafts, useOwnKey, useTakeAlong } from './own-drafts.ts'

/** Why a proposal must change or is rejected, wherever it is shown. A refused decision finds its words again. */
export const decisionWords = ownDrafts<string>('qv:decision-words')

/** What the words are for, where one can ask for changes as well as reject: whoever comes back finds them open. */
export const decisionChoice = ownDrafts<'revise' | 'reject'>('qv:decision-choice')

/** An agent may propose its plan anew while the founder writes about the earlier one: their words go on beside it. */
export function useWordsGoOn(items: QueueItem[]) {
  const takeWords = useTakeAlong(decisionWords)
  const takeChoice = useTakeAlong(decisionChoice)
  useEffect(() => {
    for (const { id, replaces } of items)
      for (const earlier of replaces) {
        takeWords(earlier, id)
        takeChoice(earlier, id)
      }
  }, [items, takeWords, takeChoice])
}

/** Once a decision was taken, nobody asks for its words any more. */
export function useForgetDecisionWords() {
  const wordsKey = useOwnKey(decisionWords.name)
  const choiceKey = useOwnKey(decisionChoice.name)
  return (actionId: string) => {
    openDraft(decisionWords, wordsKey(actionId)).clear()
    openDraft(decisionChoice, choiceKey(actionId)).clear()
  }
}
