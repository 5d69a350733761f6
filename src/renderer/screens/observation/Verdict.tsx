import { Chip } from '../../components/Chip.tsx'
import { findingLabel, findingTone } from '../../data/observations.model.ts'
import styles from './Verdict.module.css'

/** An overall finding. */
export const Verdict = ({ overall, large = false }: { overall?: string | null; large?: boolean }) => (
  <span className={styles.verdict} data-large={large ? '' : undefined}>
    <Chip tone={findingTone(overall)}>{findingLabel(overall)}</Chip>
  </span>
)
