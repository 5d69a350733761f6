import { useState } from 'react'
import { useNotificationsContext } from '../../data/notifications.data.tsx'
import { apiErrorMessage } from '../../lib/errors.ts'

/** The one button of the bell and of the page, with the reason when the server refuses. */
export function useMarkAll() {
  const { markAllRead } = useNotificationsContext()
  const [marking, setMarking] = useState(false)
  const [failure, setFailure] = useState<string | null>(null)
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
