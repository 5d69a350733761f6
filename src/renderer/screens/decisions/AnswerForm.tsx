import type { KeyboardEvent } from 'react'
import { Button } from '../../components/Button.tsx'
import { ComposerTextarea } from '../../components/ComposerTextarea.tsx'
import { ownDrafts, useOwnDraft } from '../../data/drafts/own-drafts.ts'
import styles from './actions.module.css'

export type AnswerKind = 'revise' | 'reject'

const WORDS = {
  revise: { label: 'What must change', asks: 'What must change in this proposal', send: 'Request revision' },
  reject: { label: 'Rejection reason', asks: 'Why this is rejected', send: 'Reject this' },
}

/** A refused answer brings its row back, with what was written. */
const answers = ownDrafts<string>('qv:answer')

export interface AnswerFormProps {
  actionId: string
  kind: AnswerKind
  deciding: boolean
  onClose(): void
  onSend(kind: AnswerKind, words: string): void
}

const showWhole = (form: HTMLElement | null) => form?.scrollIntoView({ block: 'nearest' })

/** Another answer than yes needs its reason. Only a press sends; Enter breaks the line. */
export function AnswerForm({ actionId, kind, deciding, onClose, onSend }: AnswerFormProps) {
  const draft = useOwnDraft(answers, actionId)
  const text = draft.value ?? ''
  const { label, asks, send } = WORDS[kind]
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
        aria-label={label}
        placeholder={asks}
        value={text}
        onChange={event => draft.write(event.target.value)}
      />
      <footer>
        <Button onClick={onClose}>Keep it</Button>
        <Button
          variant={kind === 'reject' ? 'danger' : 'primary'}
          disabled={!words || deciding}
          onClick={() => onSend(kind, words)}
        >
          {send}
        </Button>
      </footer>
    </div>
  )
}
