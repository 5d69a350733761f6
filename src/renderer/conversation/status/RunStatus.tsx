import { CircleCheck, CircleMinus, CircleX, Clock, LoaderCircle, type LucideIcon } from 'lucide-react'
import { displayCase } from '../../lib/display-case.ts'
import type { Tone } from '../../lib/tone.ts'
import { type RunStatusKind, runStatusKind } from './run-status.ts'
import styles from './status.module.css'

const LOOK: Record<RunStatusKind, { Icon: LucideIcon; tone: Tone | 'work' }> = {
  success: { Icon: CircleCheck, tone: 'ok' },
  running: { Icon: LoaderCircle, tone: 'work' },
  pending: { Icon: Clock, tone: 'amb' },
  failed: { Icon: CircleX, tone: 'crit' },
  stopped: { Icon: CircleMinus, tone: 'dim' },
}

export function RunStatus({ status }: { status: string }) {
  const kind = runStatusKind(status)
  const { Icon, tone } = LOOK[kind]
  return (
    <span className={styles.status} data-tone={tone}>
      <Icon size={14} aria-hidden="true" className={kind === 'running' ? styles.turning : undefined} />
      {displayCase(status)}
    </span>
  )
}
