import { useEffect, useEffectEvent, useRef } from 'react'
import type { Refused } from '../../data/decisions.data.ts'

/**
 * A refused decision brings its row back, and the keyboard with it, unless the founder went on meanwhile. Call the
 * answer wherever a decision moves the focus by itself.
 */
export function useRefusedReturn(refused: Refused | null, comeBack: (refused: Refused) => void) {
  const waitsAt = useRef<Element | null>(null)
  const onRefused = useEffectEvent((now: Refused) => {
    const at = document.activeElement
    if (!at || at === document.body || at === waitsAt.current) comeBack(now)
  })
  useEffect(() => {
    if (refused) onRefused(refused)
  }, [refused])
  return () => {
    waitsAt.current = document.activeElement
  }
}
