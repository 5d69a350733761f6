import { classes } from './classes.ts'
import styles from './LoadingIndicator.module.css'

/** Stays unseen for its first moment: a quick answer never flashes a spinner. */
export function LoadingIndicator({
  label = 'Loading…',
  compact = false,
  className,
}: {
  label?: string
  compact?: boolean
  className?: string
}) {
  const size = compact ? 16 : 24
  return (
    <span role="status" className={classes(styles.indicator, !compact && styles.filling, className)}>
      <svg
        width={size}
        height={size}
        viewBox="0 0 24 24"
        fill="none"
        aria-hidden="true"
        className={styles.circle}
      >
        <circle cx="12" cy="12" r="9" stroke="var(--line-strong)" strokeWidth="2" />
        <path d="M12 3a9 9 0 0 1 9 9" stroke="var(--accent)" strokeWidth="2" strokeLinecap="round" />
      </svg>
      <span className="only-read-aloud">{label}</span>
    </span>
  )
}
