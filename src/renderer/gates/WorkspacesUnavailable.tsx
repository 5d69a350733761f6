import { useState } from 'react'
import { Button } from '../components/Button.tsx'
import { authClient } from '../lib/auth-client.ts'
import styles from './GatePage.module.css'
import { GatePage } from './GatePage.tsx'

export function WorkspacesUnavailable({ error, onRetry }: { error: string; onRetry(): Promise<unknown> }) {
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
        {error}
      </p>
      <div className={styles.row}>
        <Button onClick={() => void authClient.signOut().catch(() => {})}>Sign out</Button>
        <Button variant="primary" busy={reading} onClick={retry}>
          Try again
        </Button>
      </div>
    </GatePage>
  )
}
