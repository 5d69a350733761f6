import { useState } from 'react'
import { Button } from '../../../components/Button.tsx'
import { ConfirmDialog } from '../../../components/ConfirmDialog.tsx'
import { useAttempt } from '../../../lib/attempt.ts'
import styles from './integrations.module.css'

interface Props {
  /** As in "Disconnect Linear?" */
  name: string
  /** What is lost by it, and what stays. */
  description: string
  onDisconnect(): Promise<unknown>
  /** Said when it fails without words. */
  fallback: string
}

export function Disconnect({ name, description, onDisconnect, fallback }: Props) {
  const [asking, setAsking] = useState(false)
  const { busy, failure, attempt } = useAttempt()
  return (
    <>
      <Button variant="quiet" className={styles.disconnect} onClick={() => setAsking(true)}>
        Disconnect {name}…
      </Button>
      {asking && (
        <ConfirmDialog
          title={`Disconnect ${name}?`}
          description={description}
          confirmLabel="Disconnect"
          busy={busy}
          error={failure}
          onConfirm={() => void attempt(onDisconnect, fallback)}
          onClose={() => setAsking(false)}
        />
      )}
    </>
  )
}
