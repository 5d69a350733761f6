import type { WorkItem } from '@quorvane/api-server'
import { Chip } from '../../components/Chip.tsx'
import { workLabel } from '../../data/work-items.model.ts'
import styles from './Product.module.css'

export const titleOf = ({ document }: WorkItem) => document.title || 'Untitled work'

export const KindMark = ({ item }: { item: WorkItem }) =>
  item.document.kind === 'opportunity' && <Chip>Opportunity</Chip>

/** Only what is more pressing than usual. */
export function PriorityMark({ item }: { item: WorkItem }) {
  const { priority } = item.document
  if (priority !== 'urgent' && priority !== 'high') return null
  return <span className={priority === 'urgent' ? styles.strong : styles.mut}>{workLabel(priority)}</span>
}

export function BlockedBy({ titles }: { titles: readonly string[] }) {
  if (!titles.length) return null
  const words = `Blocked by ${titles.join(', ')}`
  return (
    <span title={words} className={styles.blocked}>
      {words}
    </span>
  )
}
