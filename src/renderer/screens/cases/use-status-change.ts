import type { SourceStatus } from '@quorvane/api-server'
import { useResolveCase } from '../../data/cases.data.ts'
import type { CxCase } from '../../data/cases.model.ts'
import { useFailure } from '../../data/drafts/late-failure.ts'
import { failureMessage } from '../../lib/errors.ts'
import type { CaseActions } from './case-actions.data.ts'

export interface CaseNotice {
  message: string
  isFault: boolean
}

interface About {
  record: CxCase
  actions: CaseActions
  statuses: readonly SourceStatus[]
  /** Nothing may be changed now. */
  blocked: boolean
}

/** Sets the status in the source, or closes the case here; what came of it stands in the conversation. */
export function useStatusChange({ record, actions, statuses, blocked }: About) {
  const [notice, setNotice] = useFailure<CaseNotice>(`status ${record.id}`)
  const { resolving, resolve } = useResolveCase()
  const failed = (cause: unknown, fallback: string) =>
    setNotice({ message: failureMessage(cause, fallback), isFault: true })
  return {
    notice,
    resolving,
    async setStatus(status: string) {
      const isOffered = statuses.some(({ value }) => value === status)
      if (!record.work || blocked || !isOffered || status === record.source?.status?.value) return
      setNotice(null)
      try {
        const { state, message, error } = await actions.setStatus(status, record.work.revision)
        setNotice({ message, isFault: state === 'failed' || Boolean(error) })
      } catch (cause) {
        failed(cause, 'Could not change the case status.')
      }
    },
    async close() {
      setNotice(null)
      try {
        await resolve(record.id)
      } catch (cause) {
        failed(cause, 'The case could not be closed.')
      }
    },
  }
}
