import type { ReactNode } from 'react'
import { Button } from './Button.tsx'
import { LoadingIndicator } from './LoadingIndicator.tsx'
import styles from './text.module.css'

/** What stands in place of a list while it is read, when it can't be, and when it is empty. */
export function ReadState({
  loading,
  error,
  retry,
  empty,
  children,
}: {
  loading: boolean
  error: string | null
  retry(): void
  /** The sentence for an empty list; false while there is something to show. */
  empty: string | false
  children: ReactNode
}) {
  if (loading) return <LoadingIndicator />
  // What was read before stays on the screen when a later read fails.
  if (error && empty !== false)
    return (
      <div role="alert" className={styles.failed}>
        {error}
        <Button onClick={retry}>Try again</Button>
      </div>
    )
  return empty === false ? children : <p className={styles.empty}>{empty}</p>
}
