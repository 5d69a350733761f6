import styles from '../actions.module.css'
import { PlanEdits } from '../PlanEdits.tsx'
import type { CardProps } from './cards.ts'

export const PlanChangeCard = ({ payload }: CardProps<'change_initiative_plan'>) => (
  <>
    {payload.summary && <p className={styles.reason}>{payload.summary}</p>}
    <PlanEdits change={payload} whole />
  </>
)
