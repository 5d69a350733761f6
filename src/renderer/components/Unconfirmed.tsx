import type { ReactNode } from 'react'
import { Button } from './Button.tsx'
import { showWhole } from './in-sight.ts'
import { Notice } from './Notice.tsx'

interface UnconfirmedProps {
  busy: boolean
  /** The founder looked there. */
  onSay(happened: boolean): void
  /** Why their word could not be saved. */
  error?: string | null
  /** Where a screen has words of its own. */
  words?: { happened: string; didNot: string }
  /** What may have happened, and where to look. */
  children: ReactNode
}

const showUnlessTyping = (notice: HTMLElement | null) => {
  if (!document.activeElement?.matches('input, textarea')) showWhole(notice)
}

const WORDS = { happened: 'It happened', didNot: 'It did not' }

/**
 * Something may have happened outside. Only the founder can find out, and nothing repeats it until then: whoever was led
 * to its screen has it in sight.
 */
export const Unconfirmed = ({ busy, onSay, error, words = WORDS, children }: UnconfirmedProps) => (
  <Notice
    ref={showUnlessTyping}
    tone="amb"
    actions={
      <>
        <Button size="small" disabled={busy} onClick={() => onSay(false)}>
          {words.didNot}
        </Button>
        <Button size="small" variant="primary" disabled={busy} onClick={() => onSay(true)}>
          {words.happened}
        </Button>
      </>
    }
  >
    {children}
    {error && <p role="alert">{error}</p>}
  </Notice>
)
