import type { KeyboardEvent } from 'react'
import { Button } from '../../components/Button.tsx'
import { ComposerTextarea } from '../../components/ComposerTextarea.tsx'
import { showWhole } from '../../components/in-sight.ts'
import { decisionWords } from '../../data/drafts/decision-words.ts'
import { useOwnDraft } from '../../data/drafts/own-drafts.ts'
import styles from './actions.module.css'

export interface RejectionFormProps {
  actionId: string
  /** An agent works where the proposal came from. */
  isHeard: boolean
  deciding: boolean
  onClose(): void
  onSend(words: string): void
}

/** A no needs its reason. Only a press sends; Enter breaks the line. */
export function RejectionForm({ actionId, isHeard, deciding, onClose, onSend }: RejectionFormProps) {
  const draft = useOwnDraft(decisionWords, actionId)
  const text = draft.value ?? ''
  const words = text.trim()

  function onKeyDown(event: KeyboardEvent) {
    if (event.key !== 'Escape' || event.nativeEvent.isComposing) return
    event.preventDefault()
    event.stopPropagation()
    event.currentTarget.closest('article')?.focus()
    onClose()
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: hears the keys of what it holds
    <div ref={showWhole} className={styles.answer} onKeyDown={onKeyDown}>
      <ComposerTextarea
        autoFocus
        aria-label="Rejection reason"
        placeholder="Why this is rejected"
        value={text}
        onChange={event => draft.write(event.target.value)}
      />
      <footer className={styles.buttons}>
        <span>{isHeard ? 'The agent reads this with its next turn.' : 'Kept with the proposal.'}</span>
        <Button onClick={onClose}>Keep it</Button>
        <Button variant="danger" disabled={!words || deciding} onClick={() => onSend(words)}>
          Reject this
        </Button>
      </footer>
    </div>
  )
}
