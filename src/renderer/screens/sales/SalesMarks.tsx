import { Chip } from '../../components/Chip.tsx'
import styles from './Sales.module.css'
import { dueLabel, type Lead, type Pipeline } from './sales-view.ts'

export function DueChip(props: {
  lead: Pick<Lead, 'status' | 'stageId' | 'dueDate'>
  pipeline: Pipeline
  today: string
}) {
  const label = dueLabel(props.lead, props.pipeline, props.today)
  return label && <Chip tone={label.tone}>{label.text}</Chip>
}

/** How well a lead fits, of 100. */
export const FitBadge = ({ fit }: { fit: number | null }) => (
  <span role="img" aria-label={fit === null ? 'No fit score' : `Fit ${fit}`} className={styles.fit}>
    {fit ?? '–'}
  </span>
)
