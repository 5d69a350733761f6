// Whether a case can be answered, and in which words it can't.
import type { CaseCapabilities } from '@quorvane/api-server'
import type { CxCase } from '../../data/cases.model.ts'

interface Reads {
  record: Pick<CxCase, 'work' | 'source'>
  readError: string | null
  capabilities: CaseCapabilities | null
  loading: boolean
  capabilityError: string | null
}

/** The first reason that applies. */
const first = (...reasons: (string | false | null | undefined)[]) => reasons.find(Boolean) || null

export const replyBlock = ({ record, readError, capabilities, loading, capabilityError }: Reads) =>
  first(
    !record.work && 'This case does not have a connected reply workflow.',
    !record.source?.available && 'The support source is unavailable. Reconnect it to send a reply.',
    readError && 'The latest case state could not be verified. Refresh before taking a source action.',
    loading && 'Checking available case actions…',
    capabilityError,
    !capabilities?.available && (capabilities?.reason || 'Case actions are unavailable for this source.'),
    !capabilities?.reply.supported && 'This source does not support replies.',
  )

export const statusBlock = ({ record, readError, capabilities, loading, capabilityError }: Reads) =>
  first(
    (!record.work || !record.source?.available) && 'The support source is unavailable.',
    readError,
    capabilityError,
    loading && 'Checking available status changes…',
    !capabilities?.available && (capabilities?.reason || 'Status changes are unavailable.'),
  )

const UNDER_WAY = ['approved', 'dispatching', 'reconciling']

/** What was asked of the source without an answer: only the founder can find out whether it happened. */
export const unconfirmedOf = ({ actions }: Pick<CxCase, 'actions'>) =>
  actions.find(({ dispatchState, executionId }) => dispatchState === 'reconciling' && executionId) ?? null

/** An approved action is still on its way to the source. */
export const isPending = ({ actions }: Pick<CxCase, 'actions'>) =>
  actions.some(({ status, dispatchState }) => status === 'Approved' || UNDER_WAY.includes(dispatchState))
