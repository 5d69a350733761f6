import type { SalesEmailCapability } from '@quorvane/api-server'
import { Button, LinkButton } from '../../components/Button.tsx'
import { Notice } from '../../components/Notice.tsx'
import type { useSalesActions } from '../../data/sales.data.ts'
import styles from './Sales.module.css'

/** Says when replies can't be found; a mailbox that was never connected is asked for where something is sent. */
export function MailNotice(props: {
  mailbox: SalesEmailCapability
  failure: ReturnType<typeof useSalesActions>['syncError']
  onRetry(): void
}) {
  const { mailbox, failure } = props
  const isBroken = Boolean(mailbox.sender) && !mailbox.sendAvailable
  const message = isBroken ? mailbox.reason : failure?.message
  if (!message) return null
  return (
    <div className={styles.notice}>
      <Notice
        tone="amb"
        actions={
          isBroken || failure?.disconnected ? (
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
