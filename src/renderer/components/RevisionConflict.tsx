import { type ReactNode, useMemo, useState } from 'react'
import { Button } from './Button.tsx'
import { diffLines } from './diff/text-diff.ts'
import { Notice } from './Notice.tsx'
import styles from './states.module.css'

const SIGN = { same: '  ', add: '+ ', del: '− ' }

/** A text moved on elsewhere while the founder was writing: nothing is lost or overwritten until they choose. */
export function RevisionConflict(props: {
  mine: string
  theirs: string
  busy: boolean
  takeLabel?: string
  /** What happened, in the words of the thing that is edited. */
  children?: ReactNode
  onKeepMine(): void
  onTakeTheirs(): void
}) {
  const [comparing, setComparing] = useState(false)
  return (
    <div>
      <Notice
        tone="amb"
        actions={
          <>
            <Button size="small" aria-expanded={comparing} onClick={() => setComparing(!comparing)}>
              {comparing ? 'Hide comparison' : 'Compare'}
            </Button>
            <Button size="small" disabled={props.busy} onClick={props.onTakeTheirs}>
              {props.takeLabel ?? 'Take latest'}
            </Button>
            <Button size="small" disabled={props.busy} onClick={props.onKeepMine}>
              Keep mine
            </Button>
          </>
        }
      >
        {props.children ?? 'This document changed while you were editing. Your draft is still here.'}
      </Notice>
      {comparing && <Comparison mine={props.mine} theirs={props.theirs} />}
    </div>
  )
}

function Comparison({ mine, theirs }: { mine: string; theirs: string }) {
  const lines = useMemo(() => diffLines(theirs, mine), [theirs, mine])
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must scroll by keyboard
    <section tabIndex={0} aria-label="Comparison" className={styles.comparison}>
      {lines.map(({ type, text }, index) => (
        <span key={index} data-type={type}>{`${SIGN[type]}${text}\n`}</span>
      ))}
    </section>
  )
}
