import type { SalesActivity } from '@quorvane/api-server'
import { Notice } from '../../components/Notice.tsx'
import { formatDateTime } from '../../lib/dates.ts'

/** Sending began, and nobody knows how it ended. */
export const MaybeSent = ({ draft: { sendingSince } }: { draft: SalesActivity }) =>
  typeof sendingSince === 'string' && (
    <Notice tone="amb">
      Sending began {formatDateTime(sendingSince)} and was not confirmed. Look into Gmail’s sent mail before
      you send it again.
    </Notice>
  )
