import { useEffect, useState } from 'react'

const FIRST = 16
const STEP = 40

/**
 * How many rows of a long list to draw by now: what fits at once, the rest in steps that never hold the window up.
 */
export function useGradualLength(total: number): number {
  const [length, setLength] = useState(FIRST)
  useEffect(() => {
    if (length >= total) return
    const timer = setTimeout(() => setLength(length + STEP))
    return () => clearTimeout(timer)
  }, [length, total])
  return Math.min(length, total)
}
