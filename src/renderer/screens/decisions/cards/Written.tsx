import { SeenText } from '../../../components/SeenText.tsx'
import styles from '../actions.module.css'

/** Words of people and agents as they wrote them, line by line. */
export const Written = ({ text }: { text: string }) => (
  <span className={styles.written}>
    <SeenText prose text={text} />
  </span>
)

/** Why it is proposed, where anybody says so. */
export const Reason = ({ text }: { text: string | null }) =>
  text && (
    <p className={styles.reason}>
      <SeenText prose text={text} />
    </p>
  )
