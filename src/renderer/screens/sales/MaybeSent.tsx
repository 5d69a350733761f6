import type { SalesActivity } from '@quorvane/api-server'
import { Button } from '../../components/Button.tsx'
import { Notice } from '../../components/Notice.tsx'
import { formatDateTime } from '../../lib/dates.ts'

interface Props {
  draft: SalesActivity
  /** The founder looked into Gmail; left out where it can't be said. */
  onSay?: (sent: boolean) => void
  busy?: boolean
}

/** Sending began, and nobody knows how it ended. */
export const MaybeSent = ({ draft: { sendingSince }, onSay, busy }: Props) =>
  typeof sendingSince === 'string' && (
    <Notice
      tone="amb"
      actions={
        onSay && (
          <>
            <Button size="small" disabled={busy} onClick={() => onSay(true)}>
              It was sent
            </Button>
            <Button size="small" disabled={busy} onClick={() => onSay(false)}>
              It was not
            </Button>
          </>
        )
      }
    >
      Sending began {formatDateTime(sendingSince)} and was not confirmed. Look into Gmail’s sent mail before
      you send it again.
    </Notice>
  )
