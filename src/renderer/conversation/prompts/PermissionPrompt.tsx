import { useState } from 'react'
import { Button } from '../../components/Button.tsx'
import { SeenText } from '../../components/SeenText.tsx'
import type { RunPrompt } from '../../data/run-prompt.model.ts'
import { counted } from '../../lib/counted.ts'
import styles from './PromptCard.module.css'
import { type PromptAnswer, usePromptDraft } from './prompt-answer.ts'

/** What lies further down, perhaps below empty lines, would go unseen: the card says that it is there. */
const startOf = (request: string) => request.split('\n').slice(0, 6).join('\n').slice(0, 600).trimEnd()

export function PermissionPrompt({
  prompt,
  deciding,
  onDecide,
}: {
  prompt: RunPrompt
  deciding: boolean
  onDecide(answer: PromptAnswer): void
}) {
  const draft = usePromptDraft(prompt)
  const [open, setOpen] = useState(false)
  const reason = draft.value?.reason ?? ''
  const message = reason.trim()
  // What a command is for, as the agent puts it.
  const isSentence = prompt.toolName === 'Bash' && prompt.detail !== null
  const start = startOf(prompt.summary)
  const more = prompt.more ?? ''
  const text = (isSentence ? '' : (prompt.detail ?? '')) + (open ? more : '')
  const hidden = prompt.summary.trimEnd().length - start.length + more.trim().length
  return (
    <>
      {isSentence && (
        <p className={styles.purpose}>
          <SeenText text={prompt.detail ?? ''} />
        </p>
      )}
      <pre tabIndex={open ? 0 : undefined} className={styles.summary} data-whole={open || undefined}>
        <SeenText text={open ? prompt.summary : start} />
      </pre>
      {text && (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must scroll by keyboard
        <pre tabIndex={0} className={styles.detail} data-whole={open || undefined}>
          <SeenText text={text.replace(/^\n/, '')} />
        </pre>
      )}
      {hidden > 0 && (
        <Button size="small" className={styles.more} aria-expanded={open} onClick={() => setOpen(!open)}>
          {open ? 'Show less' : `Show all: ${counted(hidden, 'more character')}`}
        </Button>
      )}
      {draft.value?.wroteInstead && (
        <p role="status">
          Your message was sent, but allows nothing: the agent waits for one of these buttons.
        </p>
      )}
      <div className={styles.row}>
        <input
          value={reason}
          onChange={event => draft.write({ ...draft.value, reason: event.target.value })}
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
          data-tooltip="Allows only this exact request again during this run of Quorvane, in this conversation"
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
