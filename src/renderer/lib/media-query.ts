import { useSyncExternalStore } from 'react'

/** Zoomed in or in a small window: what is optional gives its room to the work. */
export const NARROW_WINDOW = '(width < 760px)'

export function useMediaQuery(query: string): boolean {
  return useSyncExternalStore(
    listener => {
      const list = window.matchMedia(query)
      list.addEventListener('change', listener)
      return () => list.removeEventListener('change', listener)
    },
    () => window.matchMedia(query).matches,
  )
}
