import styles from '../actions.module.css'
import { RuleChangeDiff } from '../RuleChangeDiff.tsx'
import type { CardProps } from './cards.ts'

export const RuleChangeCard = ({
  payload: { reason, before, after },
}: CardProps<'update_operating_document'>) => (
  <>
    {reason && <p className={styles.reason}>{reason}</p>}
    <RuleChangeDiff before={before} after={after} />
  </>
)
