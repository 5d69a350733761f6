/*
 * Tells the user how a send that has begun stands: still on its way, or unconfirmed and waiting
 * for an answer about what became of it.
 */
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
  // Without a start time the draft never began to go out, so there is nothing to tell.
  if (typeof sendingSince !== 'string') return null
  const began = formatDateTime(sendingSince)
  const where =
    typeof sendingOn === 'string'
      ? `Look into your messages on ${socialPlatformName(sendingOn)}.`
      : 'Look into Gmail’s sent mail.'
  // An execution id is what a settlement is looked up by, so only with one can the user be asked.
  if (typeof unconfirmedExecutionId === 'string')
    return (
      <Unsure executionId={unconfirmedExecutionId}>
        Sending began {began} and was not confirmed. {where}
      </Unsure>
    )
  return <Notice>On its way since {began}.</Notice>
}

/**
 * A component of its own because useSettlement is a hook and needs an id: MaybeSent returns early
 * in some cases and couldn't call it there.
 */
const Unsure = ({ executionId, children }: { executionId: string; children: ReactNode }) => (
  <Unconfirmed {...useSettlement(executionId)}>{children}</Unconfirmed>
)
