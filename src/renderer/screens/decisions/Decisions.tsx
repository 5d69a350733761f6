import { PageTitle } from '../../components/PageTitle.tsx'
import { DecisionQueue } from './DecisionQueue.tsx'
import styles from './queue.module.css'

export const Decisions = () => (
  <div className={styles.page}>
    <PageTitle title="Decisions" />
    <DecisionQueue />
  </div>
)
