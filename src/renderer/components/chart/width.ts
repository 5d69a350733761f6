import { type RefObject, useLayoutEffect, useState } from 'react'

/** The element's width in whole pixels; while it is hidden, the last one stays. */
export function useWidth(element: RefObject<HTMLElement | null>, fallback: number): number {
  const [width, setWidth] = useState(fallback)
  useLayoutEffect(() => {
    if (!element.current || typeof ResizeObserver === 'undefined') return
    const sizes = new ResizeObserver(([entry]) => {
      const measured = Math.round(entry?.contentRect.width ?? 0)
      if (measured > 0) setWidth(measured)
    })
    sizes.observe(element.current)
    return () => sizes.disconnect()
  }, [element])
  return width
}
