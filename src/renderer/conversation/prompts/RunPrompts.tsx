import { useRunPromptActions } from '../../data/decisions.data.ts'
import type { RunPrompt } from '../../data/run-prompt.model.ts'
import { PromptCard } from './PromptCard.tsx'

/** Everything that a conversation's turn asks, ready to answer. */
export function RunPrompts({ prompts }: { prompts: readonly RunPrompt[] }) {
  const { answer, deciding } = useRunPromptActions()
  return prompts.map(prompt => (
    <PromptCard
      key={prompt.id}
      prompt={prompt}
      deciding={deciding}
      onDecide={given => answer(prompt.id, given)}
    />
  ))
}
