import { useLayoutEffect, useState } from 'react'
import { useLocation } from 'react-router'

// By history entry: in memory alone, like the history of the window itself.
const visits = new Map<string, unknown>()

/** As in a fresh window. */
export const forgetVisits = () => visits.clear()

/**
 * State of a screen that going back finds again, such as a search, a sort or an open group; a fresh visit starts
 * anew. What a link should carry belongs into the address instead.
 */
export function useVisitState<Value>(name: string, initial: Value) {
  const key = `${useLocation().key} ${name}`
  const [value, setValue] = useState(() => (visits.has(key) ? (visits.get(key) as Value) : initial))
  useLayoutEffect(() => {
    visits.set(key, value)
  }, [key, value])
  return [value, setValue] as const
}
