import type { SalesActivity } from '@quorvane/api-server'
import { socialPlatformName } from '@quorvane/operating-contracts'
import type { ReactNode } from 'react'
import { Notice } from '../../components/Notice.tsx'
import { Unconfirmed } from '../../components/Unconfirmed.tsx'
import { useSettlement } from '../../data/settlement.data.ts'
import { formatDateTime } from '../../lib/dates.ts'

/** A draft that began to go out, until it is known what became of it. */
export function MaybeSent({
  draft: { sendingSince, sendingOn, unconfirmedExecutionId },
}: {
  draft: SalesActivity
}) {
  if (typeof sendingSince !== 'string') return null
  const began = `Sending began ${formatDateTime(sendingSince)} and was not confirmed.`
  const where =
    typeof sendingOn === 'string'
      ? `Look into your messages on ${socialPlatformName(sendingOn)}.`
      : 'Look into Gmail’s sent mail.'
  if (typeof unconfirmedExecutionId === 'string')
    return (
      <Unsure executionId={unconfirmedExecutionId}>
        {began} {where}
      </Unsure>
    )
  return <Notice tone="amb">{began} It may still be on its way.</Notice>
}

const Unsure = ({ executionId, children }: { executionId: string; children: ReactNode }) => (
  <Unconfirmed {...useSettlement(executionId)}>{children}</Unconfirmed>
)
