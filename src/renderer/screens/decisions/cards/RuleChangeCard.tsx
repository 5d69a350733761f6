import styles from '../actions.module.css'
import { RuleChangeDiff } from '../RuleChangeDiff.tsx'
import { Covers } from './Covers.tsx'
import type { CardProps } from './card-props.ts'

export const RuleChangeCard = ({
  payload: { reason, before, after },
  item,
}: CardProps<'update_operating_document'>) => (
  <Covers item={item} words={<RuleChangeDiff before={before} after={after} />}>
    {reason && <p className={styles.reason}>{reason}</p>}
  </Covers>
)
