import { useState } from 'react'
import { Button } from '../components/Button.tsx'
import { useSignOut } from '../lib/sign-out.ts'
import styles from './GatePage.module.css'
import { GatePage } from './GatePage.tsx'

export function WorkspacesUnavailable({ error, onRetry }: { error: string; onRetry(): Promise<unknown> }) {
  const { signOut, leaving, failure } = useSignOut()
  const [reading, setReading] = useState(false)
  async function retry() {
    setReading(true)
    await onRetry()
    setReading(false)
  }
  return (
    <GatePage>
      <p className={styles.note}>Workspaces unavailable</p>
      <h1>Quorvane could not load your workspaces</h1>
      <p role="alert" className={styles.error}>
        {failure ?? error}
      </p>
      <div className={styles.row}>
        <Button onClick={signOut} busy={leaving}>
          Sign out
        </Button>
        <Button variant="primary" busy={reading} onClick={retry}>
          Try again
        </Button>
      </div>
    </GatePage>
  )
}
