/*
 * Picks the one mail problem worth showing and the button that goes with it: a link to the
 * settings when the connection is at fault, a retry when only a sync failed. With nothing wrong it
 * draws nothing.
 */
import type { SalesEmailCapability } from '@quorvane/api-server'
import { Button, LinkButton } from '../../components/Button.tsx'
import { Notice } from '../../components/Notice.tsx'
import type { useSalesActions } from '../../data/sales.data.ts'
import styles from './Sales.module.css'

/** Says why messages can't be sent or replies found. */
export function MailNotice(props: {
  mailbox: SalesEmailCapability
  failure: ReturnType<typeof useSalesActions>['syncError']
  onRetry(): void
}) {
  const { mailbox, failure } = props
  // Of a mailbox that was connected once, the server knows what is wrong with it.
  const lacks =
    !mailbox.syncAvailable && !mailbox.sender
      ? 'Connect Gmail in Settings → Integrations to send messages and sync replies.'
      : !mailbox.sendAvailable && (mailbox.reason ?? 'Gmail sending is not connected.')
  // What the mailbox lacks outranks a failed sync. If sending is unavailable without a given
  // reason, "Gmail sending is not connected." shows even when a sync failed too; the failure's own
  // message shows only when nothing is lacking.
  const message = lacks || failure?.message
  if (!message) return null
  return (
    <div className={styles.notice}>
      <Notice
        tone="amb"
        actions={
          lacks || failure?.disconnected ? (
            <LinkButton size="small" to="/settings/integrations?open=gmail">
              Connect Gmail
            </LinkButton>
          ) : (
            <Button size="small" onClick={props.onRetry}>
              Retry
            </Button>
          )
        }
      >
        {message}
      </Notice>
    </div>
  )
}
