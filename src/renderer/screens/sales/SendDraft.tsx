import type { SalesEmailCapability } from '@quorvane/api-server'
import { Link } from 'react-router'
import { Button } from '../../components/Button.tsx'
import styles from './Sales.module.css'

/** Sends a lead's draft, or says what it lacks; without a mailbox, the way to connect one. */
export const SendDraft = (props: {
  mailbox: SalesEmailCapability | undefined
  blocked: string | null
  sending: boolean
  onSend(): void
  variant?: 'primary'
}) => {
  const { mailbox, blocked } = props
  const lacksMailbox = mailbox && !mailbox.sendAvailable && blocked === mailbox.reason
  return (
    <>
      {lacksMailbox ? (
        <Link to="/settings/integrations?open=gmail" className={styles.link}>
          {blocked}
        </Link>
      ) : (
        blocked && <span className={styles.dim}>{blocked}</span>
      )}
      <Button
        variant={props.variant}
        disabled={Boolean(blocked)}
        busy={props.sending}
        busyLabel="Sending…"
        onClick={props.onSend}
      >
        Send
      </Button>
    </>
  )
}
