import { Button } from '../components/Button.tsx'
import { RetryButton } from '../components/RetryButton.tsx'
import { useSignOut } from '../lib/sign-out.ts'
import styles from './GatePage.module.css'
import { GatePage } from './GatePage.tsx'

export function WorkspacesUnavailable({ error, onRetry }: { error: string; onRetry(): Promise<unknown> }) {
  const { signOut, leaving, failure } = useSignOut()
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
        <RetryButton variant="primary" size="regular" retry={onRetry}>
          Try again
        </RetryButton>
      </div>
    </GatePage>
  )
}
