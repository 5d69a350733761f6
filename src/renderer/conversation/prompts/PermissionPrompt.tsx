import { useState } from 'react'
import { Button } from '../../components/Button.tsx'
import type { RunPrompt } from '../../data/run-prompt.model.ts'
import styles from './PromptCard.module.css'
import type { PromptAnswer } from './prompt-answer.ts'

export function PermissionPrompt({
  prompt,
  deciding,
  onDecide,
}: {
  prompt: RunPrompt
  deciding: boolean
  onDecide(answer: PromptAnswer): void
}) {
  const [reason, setReason] = useState('')
  const message = reason.trim()
  return (
    <>
      <pre className={styles.summary}>{prompt.summary}</pre>
      {prompt.detail && (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must scroll by keyboard
        <pre tabIndex={0} className={styles.detail}>
          {prompt.detail}
        </pre>
      )}
      <div className={styles.row}>
        <input
          value={reason}
          onChange={event => setReason(event.target.value)}
          placeholder="Reason (optional)"
          aria-label="Reason (optional)"
          disabled={deciding}
          className={styles.input}
        />
        <Button
          disabled={deciding}
          onClick={() => onDecide({ decision: 'deny', ...(message && { message }) })}
        >
          Deny
        </Button>
        <Button
          disabled={deciding}
          data-tooltip="Allows only this exact request again during this run"
          onClick={() => onDecide({ decision: 'allow_session' })}
        >
          Allow for this session
        </Button>
        <Button variant="primary" disabled={deciding} onClick={() => onDecide({ decision: 'allow' })}>
          Allow once
        </Button>
      </div>
    </>
  )
}
