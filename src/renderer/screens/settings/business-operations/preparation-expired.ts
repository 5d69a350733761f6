import { useEffect, useState } from 'react'

/** True once the time in which a review may be proposed and approved is over. */
export function usePreparationExpired(expiresAt: string | undefined): boolean {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    const clock = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(clock)
  }, [])
  // What reads as no time never ends.
  return expiresAt !== undefined && Date.parse(expiresAt) <= now
}
