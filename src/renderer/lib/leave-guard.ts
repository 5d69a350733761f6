import { useEffect } from 'react'

/** The window asks before it closes or reloads while something would be lost. */
export function useLeaveGuard(isHeld: boolean) {
  useEffect(() => {
    if (!isHeld) return
    const ask = (event: BeforeUnloadEvent) => event.preventDefault()
    window.addEventListener('beforeunload', ask)
    return () => window.removeEventListener('beforeunload', ask)
  }, [isHeld])
}
