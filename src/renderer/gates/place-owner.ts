import { useCallback, useMemo } from 'react'
import { useLocation } from 'react-router'

/**
 * The workspace in which the current place was last seen. The router gives each place that it makes a key; typed and
 * followed addresses all have the same one, so their entries of the browser's history carry the workspace themselves.
 * An address that is new to the history belongs to none, however often its path has been visited.
 */
export function usePlaceOwner(
  places: Map<string, string>,
): [owner: string | undefined, remember: (slug: string) => void] {
  const location = useLocation()
  const key = location.key === 'default' ? null : location.key
  // Read once for each place: the window's history may be ahead of the screen.
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  const typed = useMemo<string | undefined>(() => window.history.state?.workspaceSlug, [location])
  const remember = useCallback(
    (slug: string) => {
      if (key !== null) places.set(key, slug)
      // The router expects to find its own count of steps there.
      else window.history.replaceState({ idx: null, ...window.history.state, workspaceSlug: slug }, '')
    },
    [key, places],
  )
  return [key === null ? typed : places.get(key), remember]
}
