import { useState } from 'react'
import { decisionChoice, decisionWords } from '../data/drafts/decision-words.ts'
import { useOwnDraft } from '../data/drafts/own-drafts.ts'
import { Button } from './Button.tsx'
import { ComposerTextarea } from './ComposerTextarea.tsx'
import styles from './DecisionFooter.module.css'
import { useInlineForm } from './inline-form.ts'

export interface DecisionWords {
  /** What approving does. */
  hint: string
  accept: string
  /** The button that rejects, once one has said why. */
  reject: string
  /** What to write when changes are asked for, and when it is rejected. */
  askRevision: string
  askRejection: string
}

export interface DecisionFooterProps {
  actionId: string
  words: DecisionWords
  /** The line that stands in place of the choice once it was made. */
  decided: string | undefined
  /** A decision is on its way to the server. */
  deciding: boolean
  onAccept(): void
  onRevise(reason: string): void
  onReject(reason?: string): void
}

/** Approve exactly this, ask for changes, or reject it. Only a press sends; Enter breaks the line. */
export const DecisionFooter = ({ decided, ...choice }: DecisionFooterProps) => (
  <>
    {decided && (
      <p role="status" className={styles.decided}>
        {decided}
      </p>
    )}
    {/* Stays behind the mark, so that a refused decision finds its words again. */}
    <div hidden={decided !== undefined}>
      <Choice {...choice} />
    </div>
  </>
)

function Choice({
  actionId,
  words,
  deciding,
  onAccept,
  onRevise,
  onReject,
}: Omit<DecisionFooterProps, 'decided'>) {
  const choice = useOwnDraft(decisionChoice, actionId)
  const mode = choice.value
  const [pressed, setPressed] = useState(false)
  function choose(mode: 'revise' | 'reject') {
    setPressed(true)
    choice.write(mode)
  }
  if (!mode)
    return (
      <div className={styles.foot}>
        <span className={styles.hint}>{words.hint}</span>
        <div className={styles.buttons}>
          <Button onClick={() => choose('reject')}>Reject</Button>
          <Button onClick={() => choose('revise')}>Revise</Button>
          <Button variant="primary" disabled={deciding} onClick={onAccept}>
            {words.accept}
          </Button>
        </div>
      </div>
    )
  return (
    <Reason
      key={mode}
      actionId={actionId}
      words={words}
      revising={mode === 'revise'}
      pressed={pressed}
      deciding={deciding}
      onClose={choice.clear}
      onRevise={onRevise}
      onReject={onReject}
    />
  )
}

interface ReasonProps
  extends Pick<DecisionFooterProps, 'actionId' | 'words' | 'deciding' | 'onRevise' | 'onReject'> {
  revising: boolean
  /** Just now: a form that was left open takes no focus from whoever comes back. */
  pressed: boolean
  onClose(): void
}

function Reason({ actionId, words, revising, pressed, deciding, onClose, onRevise, onReject }: ReasonProps) {
  const form = useInlineForm<HTMLDivElement>(onClose, pressed)
  const draft = useOwnDraft(decisionWords, actionId)
  const feedback = draft.value ?? ''
  const reason = feedback.trim()
  return (
    <div ref={form} className={styles.feedback}>
      <ComposerTextarea
        value={feedback}
        onChange={event => draft.write(event.target.value)}
        aria-label={revising ? 'What must change' : 'Why it is rejected'}
        placeholder={revising ? words.askRevision : words.askRejection}
      />
      <div className={styles.foot}>
        <span className={styles.hint}>
          {revising ? 'The agent hears this at once.' : 'The agent reads this with its next turn.'}
        </span>
        <div className={styles.buttons}>
          <Button onClick={onClose}>Cancel</Button>
          <Button
            variant="primary"
            disabled={deciding || (revising && !reason)}
            onClick={() => (revising ? onRevise(reason) : onReject(reason || undefined))}
          >
            {revising ? 'Request revision' : words.reject}
          </Button>
        </div>
      </div>
    </div>
  )
}
