import type { UpdateState } from '@shared/updates.ts'
import { useEffect, useState } from 'react'
import { Link } from 'react-router'
import { desktopBridge } from '../lib/desktop.ts'
import styles from './TitleBar.module.css'

/** Shows only while a downloaded update waits; the settings install it. */
export function UpdateReadyPill() {
  const [state, setState] = useState<UpdateState | null>(null)
  useEffect(() => {
    const updates = desktopBridge()?.updates
    if (!updates) return
    let mounted = true
    // A state pushed meanwhile is newer than this answer.
    updates.status().then(
      status => mounted && setState(pushed => pushed ?? status),
      () => {},
    )
    const stop = updates.onChanged(setState)
    return () => {
      mounted = false
      stop()
    }
  }, [])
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
