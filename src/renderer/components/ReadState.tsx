import type { ReactNode } from 'react'
import { RetryButton } from './RetryButton.tsx'
import { Skeleton, type SkeletonProps } from './Skeleton.tsx'
import styles from './states.module.css'

interface EmptyProps {
  title?: string
  children?: ReactNode
  action?: ReactNode
}

/** Where something will stand once there is any: what it will be, and the one next step. */
export const Empty = ({ title, children, action }: EmptyProps) => (
  <div className={styles.empty}>
    <div>
      {title && <b>{title}</b>}
      {children && <p>{children}</p>}
    </div>
    {action && <div className={styles.next}>{action}</div>}
  </div>
)

/** Stands where the thing that failed would stand, with the way to try again. */
export function Failed({
  error,
  retry,
  retryLabel = 'Retry',
}: {
  error: string
  retry?(): unknown
  retryLabel?: string
}) {
  return (
    <div role="alert" className={styles.failed}>
      <span>{error}</span>
      {retry && <RetryButton retry={retry}>{retryLabel}</RetryButton>}
    </div>
  )
}

export interface ReadStateProps {
  loading: boolean
  error: string | null
  retry(): unknown
  /** What stands for nothing: a sentence, or an `Empty` with its next step; false while there is something. */
  empty: ReactNode
  skeleton?: SkeletonProps
  children: ReactNode
}

/** What stands in place of a read while it is under way, when it failed, and when it found nothing. */
export function ReadState({ loading, error, retry, empty, skeleton, children }: ReadStateProps) {
  if (loading) return <Skeleton {...skeleton} />
  // What was read before stays on the screen when a later read fails.
  if (error && empty !== false) return <Failed error={error} retry={retry} />
  if (empty === false) return children
  return typeof empty === 'string' ? <Empty>{empty}</Empty> : empty
}
