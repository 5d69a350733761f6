import { useState } from 'react'
import { Button } from '../../components/Button.tsx'
import { TextField } from '../../components/fields/TextField.tsx'
import styles from './AutomationEditor.module.css'

export interface EventSetup {
  id: string
  key: string
  source: string
  type: string
}

/** The one time that a signing key is shown, with what the sending system needs to know. */
export function EventSetupPanel({
  setup: { id, key, source, type },
  onDismiss,
  onError,
}: {
  setup: EventSetup
  onDismiss(): void
  onError(message: string): void
}) {
  const [copied, setCopied] = useState(false)
  const [occurredAt] = useState(() => new Date().toISOString())
  const copy = async () => {
    try {
      await navigator.clipboard.writeText(key)
      setCopied(true)
    } catch {
      onError('Could not copy the signing key. Select the field and copy it manually.')
    }
  }
  const example = {
    idempotencyKey: 'unique-event-id',
    source,
    type,
    occurredAt,
    payload: { example: 'Your event data' },
  }
  return (
    <section aria-label="Connect custom events" className={styles.panel}>
      <div className={styles.row}>
        <h2>Connect custom events</h2>
        <Button onClick={onDismiss}>Done</Button>
      </div>
      <p>
        Save this signing key now. It is shown only after creation or rotation. Turn the agent on before
        sending events.
      </p>
      <div className={styles.key}>
        <TextField
          label="Signing key"
          type="password"
          readOnly
          autoComplete="off"
          value={key}
          onFocus={event => event.target.select()}
        />
        <Button onClick={copy}>{copied ? 'Copied' : 'Copy signing key'}</Button>
      </div>
      <p>
        POST to your Quorvane API’s <code>/events</code> endpoint. Send <code>x-qv-agent: {id}</code> and{' '}
        <code>x-qv-signature</code> containing the hex HMAC-SHA256 of the exact JSON request body, signed with
        this key. Keep the key on the sending server.
      </p>
      <pre>
        <code>{JSON.stringify(example, null, 2)}</code>
      </pre>
    </section>
  )
}
