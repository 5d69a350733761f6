// A window stays open over the night. In the morning its screens would still say "Today" of yesterday, and list what was
// due then.
import { dayIn } from '@quorvane/operating-contracts'
import { useQueryClient } from '@tanstack/react-query'
import { useEffect, useState } from 'react'
import { useTRPC } from '../lib/api.ts'
import { deviceZone } from '../lib/dates.ts'
import { refresh } from './refresh.ts'

/** No alarm for midnight, which would stand still while a computer sleeps. */
const LOOK_EVERY_MS = 15_000

/** As if it had just been answered, for whoever wrote its texts once and keeps them. */
function anew<Data>(data: Data): Data {
  if (Array.isArray(data)) return [...data] as Data
  return data && Object.getPrototypeOf(data) === Object.prototype ? { ...data } : data
}

/**
 * Draws all that lies below anew on a new day, by this device's clock or the one that schedules follow, and reads it
 * again. Everything stays where it is: open dialogs, half-written words, a film that plays.
 */
export function useNewDay() {
  const queryClient = useQueryClient()
  const trpc = useTRPC()
  const [drawnAt, setDrawnAt] = useState(() => new Date())
  useEffect(() => {
    const look = () => {
      const now = new Date()
      const planned = queryClient.getQueryData(trpc.getAccountSettings.queryKey())?.timezone
      const zones = [deviceZone(), planned ?? deviceZone()]
      if (zones.every(zone => dayIn(drawnAt, zone) === dayIn(now, zone))) return
      setDrawnAt(now)
      for (const query of queryClient.getQueryCache().getAll())
        query.setState({ data: anew(query.state.data) })
      refresh(queryClient, {})
    }
    const timer = setInterval(look, LOOK_EVERY_MS)
    window.addEventListener('focus', look)
    document.addEventListener('visibilitychange', look)
    return () => {
      clearInterval(timer)
      window.removeEventListener('focus', look)
      document.removeEventListener('visibilitychange', look)
    }
  }, [queryClient, trpc, drawnAt])
}
