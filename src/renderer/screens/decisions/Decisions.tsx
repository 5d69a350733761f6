import { KeyHint } from '../../components/KeyHint.tsx'
import { PageTitle } from '../../components/PageTitle.tsx'
import { useWaitingElsewhere } from '../cic/embed.ts'
import { DecisionQueue } from './DecisionQueue.tsx'
import styles from './queue.module.css'

export function Decisions() {
  const elsewhere = useWaitingElsewhere()
  return (
    <div className={styles.page}>
      <PageTitle title="Decisions" right={<Keys />} />
      <DecisionQueue leads elsewhere={elsewhere} />
    </div>
  )
}

const KEYS = [
  ['J K', 'move'],
  ['A then Enter', 'approve'],
  ['R', 'reject'],
  ['L', 'later'],
] as const

const Keys = () => (
  <ul aria-label="Keys" className={styles.keys}>
    {KEYS.map(([keys, does]) => (
      <li key={keys}>
        <KeyHint keys={keys} /> {does}
      </li>
    ))}
  </ul>
)
