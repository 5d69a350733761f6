import { classes } from '../../components/classes.ts'
import type { NotificationItem } from '../../data/notifications.model.ts'
import type { Tone } from '../../lib/tone.ts'
import styles from './notifications.module.css'

const DOT_CLASS: Partial<Record<Tone, string>> = {
  ok: styles.ok,
  amb: styles.amb,
  crit: styles.crit,
  dim: styles.dim,
}

/** The words beside it say the same: the colour only helps to scan. */
export const ToneDot = ({ tone, readAt }: Pick<NotificationItem, 'tone' | 'readAt'>) => (
  <span
    aria-hidden="true"
    data-read={readAt !== null || undefined}
    className={classes(styles.dot, tone && DOT_CLASS[tone])}
  />
)
