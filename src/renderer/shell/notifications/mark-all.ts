import { useEffect, useState } from 'react'
import { apiErrorMessage } from '../../lib/errors.ts'
import { useNotificationsContext } from './notifications.data.tsx'

/** The one button of the bell and of the page, with the reason when the server refuses. */
export function useMarkAll() {
  const { markAllRead, streamState } = useNotificationsContext()
  const [marking, setMarking] = useState(false)
  const [failure, setFailure] = useState<string | null>(null)
  // A reason that has passed with the lost connection would only puzzle.
  useEffect(() => {
    if (streamState === 'live') setFailure(null)
  }, [streamState])
  async function markAll() {
    setMarking(true)
    setFailure(null)
    try {
      await markAllRead()
    } catch (cause) {
      setFailure(apiErrorMessage(cause))
    }
    setMarking(false)
  }
  return { markAll, marking, failure }
}
