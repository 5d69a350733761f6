import type { ReactNode, Ref } from 'react'
import type { Tone } from '../lib/tone.ts'
import styles from './states.module.css'

/**
 * Something the founder should know while the rest goes on: a newer version elsewhere, a locked plan, a paused
 * source. The actions stand at its end.
 */
export function Notice({
  tone = 'mut',
  actions,
  children,
  ref,
}: {
  tone?: Tone
  actions?: ReactNode
  children: ReactNode
  ref?: Ref<HTMLDivElement>
}) {
  return (
    <div ref={ref} role="status" className={styles.notice} data-tone={tone}>
      <div>{children}</div>
      {actions && <div className={styles.actions}>{actions}</div>}
    </div>
  )
}
