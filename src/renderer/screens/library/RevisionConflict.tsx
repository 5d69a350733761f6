/*
 * Tells that a document changed during editing and offers to compare, take the latest text or keep
 * the draft. Both decisions are left to the callbacks; the only state held here is whether the
 * comparison is open.
 */
import { useMemo, useState } from 'react'
import { Button } from '../../components/Button.tsx'
import { diffLines } from '../../components/diff/text-diff.ts'
import { Notice } from '../../components/Notice.tsx'
import styles from './Company.module.css'

/**
 * Each sign is two characters wide, so the text of all lines starts in the same column of the pre
 * block.
 */
const SIGN = { same: '  ', add: '+ ', del: '− ' }

export function RevisionConflict(props: {
  mine: string
  theirs: string
  busy: boolean
  onKeepMine(): void
  onTakeTheirs(): void
}) {
  const [comparing, setComparing] = useState(false)
  return (
    <Notice>
      <p>This document changed while you were editing. Your draft is still here.</p>
      <p className={styles.buttons}>
        <Button size="small" onClick={() => setComparing(!comparing)}>
          {comparing ? 'Hide comparison' : 'Compare'}
        </Button>
        <Button size="small" disabled={props.busy} onClick={props.onTakeTheirs}>
          Take latest
        </Button>
        <Button size="small" disabled={props.busy} onClick={props.onKeepMine}>
          Keep mine
        </Button>
      </p>
      {comparing && <Comparison mine={props.mine} theirs={props.theirs} />}
    </Notice>
  )
}

/**
 * Mounted only while the comparison is open, so no diff is worked out before someone asks for it.
 */
function Comparison({ mine, theirs }: { mine: string; theirs: string }) {
  // The latest text goes in first and the draft second; swapping them would turn the signs around.
  const lines = useMemo(() => diffLines(theirs, mine), [theirs, mine])
  return (
    <pre className={styles.comparison}>
      {lines.map(({ type, text }, index) => (
        <span key={index} data-type={type}>{`${SIGN[type]}${text}\n`}</span>
      ))}
    </pre>
  )
}
