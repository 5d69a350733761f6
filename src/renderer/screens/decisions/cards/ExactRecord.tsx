import { SeenText } from '../../../components/SeenText.tsx'
import styles from '../actions.module.css'
import { canonical } from '../canonical.ts'

export const ExactRecord = ({ value }: { value: unknown }) => (
  // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must scroll by keyboard
  <pre tabIndex={0} className={styles.json}>
    <SeenText text={canonical(value)} />
  </pre>
)
