import { useEffect, useRef } from 'react'

/** False once the screen is gone: an answer that arrives then must not change what the next visit finds. */
export function useShown() {
  const shown = useRef(true)
  useEffect(() => {
    shown.current = true
    return () => {
      shown.current = false
    }
  }, [])
  return shown
}
