import { Link } from 'react-router'
import { useUpdateState } from '../data/update-state.ts'
import styles from './TitleBar.module.css'

/** Shows only while a downloaded update waits; the settings install it. */
export function UpdateReadyPill() {
  const state = useUpdateState()
  if (state?.status !== 'downloaded') return null
  return (
    <Link
      to="/settings"
      className={styles.update}
      title={`Quorvane ${state.nextVersion ?? ''} is ready to install.`}
    >
      Update ready
    </Link>
  )
}
