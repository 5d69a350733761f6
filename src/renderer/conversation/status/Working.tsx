import { useEffect, useState } from 'react'
import { Button } from '../../components/Button.tsx'
import styles from './status.module.css'

/** How long a turn may be silent before the founder is asked about it. */
export const QUIET_MS = 180_000
const LOOK_EVERY = 10_000

export const Dots = () => (
  <span className={styles.dots} aria-hidden="true">
    <i />
    <i />
    <i />
  </span>
)

export const WorkingRow = ({ label = 'Working' }: { label?: string }) => (
  <p className={styles.row}>
    <Dots />
    {label}…
  </p>
)

/** Stands in a room's header during a turn; with `since`, it says when the turn has been silent too long. */
export function WorkingPill({
  label = 'Working',
  since,
  onStop,
}: {
  label?: string
  /** When the room last heard of its turn. */
  since?: string | undefined
  onStop?: (() => void) | undefined
}) {
  const [now, setNow] = useState(Date.now)
  const [wait, setWait] = useState({ since, from: startOf(since) })
  if (wait.since !== since) setWait({ since, from: startOf(since) })

  useEffect(() => {
    if (!since) return
    const timer = setInterval(() => setNow(Date.now()), LOOK_EVERY)
    return () => clearInterval(timer)
  }, [since])

  const quiet = since && wait.from !== null ? now - wait.from : 0
  if (quiet < QUIET_MS)
    return (
      <span role="status" className={styles.pill} data-at-work>
        <Dots />
        {label}
      </span>
    )
  const keepWaiting = () => {
    const moment = Date.now()
    setNow(moment)
    setWait({ since, from: moment })
  }
  return (
    <span role="status" className={styles.pill}>
      No activity for {Math.floor(quiet / 60_000)} min
      {onStop && (
        <Button variant="quiet" size="small" onClick={onStop}>
          Stop
        </Button>
      )}
      <Button variant="quiet" size="small" onClick={keepWaiting}>
        Keep waiting
      </Button>
    </span>
  )
}

const startOf = (since: string | undefined) => (since ? Date.parse(since) : null)
