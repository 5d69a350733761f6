import { useRef } from 'react'
import { DecisionCard } from '../../components/DecisionCard.tsx'
import { useFailure } from '../../data/drafts/late-failure.ts'
import type { RunPrompt } from '../../data/run-prompt.model.ts'
import { failureMessage } from '../../lib/errors.ts'
import { writeOnBeside } from '../composer/message-field.ts'
import { PermissionPrompt } from './PermissionPrompt.tsx'
import styles from './PromptCard.module.css'
import { type PromptAnswer, usePromptDraft } from './prompt-answer.ts'
import { QuestionPrompt } from './QuestionPrompt.tsx'

/** What a running turn waits for. A refused answer leaves everything that was picked and typed. */
export function PromptCard({
  prompt,
  deciding,
  onDecide,
}: {
  prompt: RunPrompt
  /** An answer is on its way, of this card or another. */
  deciding: boolean
  /** Rejects with the sentence to show. */
  onDecide(answer: PromptAnswer): Promise<unknown>
}) {
  const [error, setError] = useFailure(`prompt ${prompt.id}`)
  const draft = usePromptDraft(prompt)
  const card = useRef<HTMLElement>(null)
  async function decide(answer: PromptAnswer) {
    const writeOn = writeOnBeside(card.current)
    setError(null)
    try {
      await onDecide(answer)
      draft.clear()
      writeOn()
    } catch (cause) {
      setError(failureMessage(cause, 'Could not answer. Try again.'))
    }
  }
  const Controls = prompt.kind === 'permission' ? PermissionPrompt : QuestionPrompt
  return (
    <DecisionCard
      ref={card}
      waits
      aria-label={`Waiting for you: ${prompt.toolName}`}
      title="Waiting for you"
      about={prompt.kind === 'permission' && prompt.toolName}
      className={styles.card}
    >
      <Controls prompt={prompt} deciding={deciding} onDecide={decide} />
      {error && (
        <p role="alert" className={styles.error}>
          ▲ {error}
        </p>
      )}
    </DecisionCard>
  )
}
