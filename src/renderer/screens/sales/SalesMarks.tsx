import { Chip } from '../../components/Chip.tsx'
import { isWon, stageName } from '../../data/sales.model.ts'
import styles from './Sales.module.css'
import { dueLabel, type Lead, type Pipeline, WON } from './sales-view.ts'

/** The last stage is mostly called as the mark beside it reads. */
export function StageChip({
  lead,
  pipeline,
}: {
  lead: Pick<Lead, 'status' | 'stageId'>
  pipeline: Pipeline
}) {
  const name = stageName(pipeline, lead.stageId)
  return isWon(lead, pipeline) && name === WON ? null : <Chip>{name}</Chip>
}

export function DueChip(props: {
  lead: Pick<Lead, 'status' | 'stageId' | 'dueDate'>
  pipeline: Pipeline
  today: string
}) {
  const label = dueLabel(props.lead, props.pipeline, props.today)
  return (
    label && (
      <Chip tone={label.tone} fill={label.calls}>
        {label.text}
      </Chip>
    )
  )
}

/** How well a lead fits, of 100. */
export const FitBadge = ({ fit }: { fit: number | null }) => (
  <span role="img" aria-label={fit === null ? 'No fit score' : `Fit ${fit}`} className={styles.fit}>
    {fit ?? '–'}
  </span>
)
