import {
  Circle,
  CircleAlert,
  CircleCheck,
  CircleDashed,
  CircleDot,
  CircleEllipsis,
  CircleX,
  type LucideIcon,
} from 'lucide-react'
import { type WorkStatus, workLabel } from '../../data/work-items.model.ts'
import styles from './Product.module.css'

const GLYPHS: Record<WorkStatus, [LucideIcon, string]> = {
  backlog: [CircleDashed, styles.dim!],
  ready: [Circle, styles.mut!],
  in_progress: [CircleDot, styles.accent!],
  in_review: [CircleEllipsis, styles.amb!],
  blocked: [CircleAlert, styles.crit!],
  done: [CircleCheck, styles.ok!],
  cancelled: [CircleX, styles.dim!],
}

/** Its name is left out where the status stands beside it in words. */
export function WorkStatusIcon({ status, named = true }: { status: WorkStatus; named?: boolean }) {
  const [Glyph, tone] = GLYPHS[status]
  return (
    <Glyph
      size={15}
      className={tone}
      {...(named ? { role: 'img', 'aria-label': workLabel(status) } : { 'aria-hidden': true })}
    />
  )
}
