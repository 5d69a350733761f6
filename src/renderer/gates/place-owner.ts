import { useCallback, useMemo } from 'react'
import { useLocation } from 'react-router'

/**
 * The workspace in which the current place was last seen. Each has a key, except for the one where a page was opened:
 * its entry of the browser's history carries the workspace itself, so that a reload finds it and a new visit doesn't.
 */
export function usePlaceOwner(
  places: Map<string, string>,
): [owner: string | undefined, remember: (slug: string) => void] {
  const location = useLocation()
  const key = location.key === 'default' ? null : location.key
  // Read once for each place: the window's history may be ahead of the screen.
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  const opened = useMemo<string | undefined>(() => window.history.state?.workspaceSlug, [location])
  const remember = useCallback(
    (slug: string) => {
      if (key !== null) places.set(key, slug)
      // The router expects to find its own count of steps there.
      else window.history.replaceState({ idx: null, ...window.history.state, workspaceSlug: slug }, '')
    },
    [key, places],
  )
  return [key === null ? opened : places.get(key), remember]
}
