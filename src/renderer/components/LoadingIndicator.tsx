import { classes } from './classes.ts'
import styles from './LoadingIndicator.module.css'

/** The turning circle alone, for whatever already says in words that it is at work. */
export const Circle = ({ size, className }: { size: number; className?: string }) => (
  <svg
    width={size}
    height={size}
    viewBox="0 0 24 24"
    fill="none"
    aria-hidden="true"
    className={classes(styles.circle, className)}
  >
    <circle cx="12" cy="12" r="9" stroke="var(--track, var(--line-strong))" strokeWidth="2.25" />
    <path
      d="M12 3a9 9 0 0 1 9 9"
      stroke="var(--arc, var(--accent))"
      strokeWidth="2.25"
      strokeLinecap="round"
    />
  </svg>
)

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
  return (
    <span role="status" className={classes(styles.indicator, !compact && styles.filling, className)}>
      <Circle size={compact ? 16 : 24} />
      <span className="only-read-aloud">{label}</span>
    </span>
  )
}
