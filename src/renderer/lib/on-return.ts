import { useEffect, useEffectEvent } from 'react'

/** Acts each time the founder comes back to the window, as long as they are expected from somewhere else. */
export function useOnReturn(isExpected: boolean, act: () => unknown) {
  const onReturn = useEffectEvent(() => void act())
  useEffect(() => {
    if (!isExpected) return
    const listen = () => onReturn()
    window.addEventListener('focus', listen)
    return () => window.removeEventListener('focus', listen)
  }, [isExpected])
}
