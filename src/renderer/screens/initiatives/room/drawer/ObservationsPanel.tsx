import { Link } from 'react-router'
import { displayCase } from '../../../../lib/display-case.ts'
import { useInRoom } from '../in-room.ts'
import styles from './drawer.module.css'

/** What watches the outcome. */
export function ObservationsPanel() {
  const observations = useInRoom().mission.setup.filter(({ kind }) => kind === 'observation')
  if (observations.length === 0) return <p className={styles.dim}>No observation is linked yet.</p>
  return (
    <section aria-label="Observations">
      {observations.map(({ id, name, status }) => (
        <Link key={id} to={`/observe/${encodeURIComponent(id)}`} className={styles.row}>
          <span className={styles.words}>{name}</span>
          <span className={styles.dim}>{displayCase(status ?? '')} →</span>
        </Link>
      ))}
    </section>
  )
}
