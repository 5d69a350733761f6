// Which page stood before each entry of the window's history. "Back to Initiatives" then really goes back, and finds
// the list as it was left, instead of opening it anew.
import { useLayoutEffect, useRef } from 'react'
import { NavigationType, useLocation, useNavigationType } from 'react-router'

const pages = new Map<string, string>()

export const cameFrom = (key: string) => pages.get(key)

/** For the frame alone, which sees every step. */
export function useSteps() {
  const { key, pathname } = useLocation()
  const step = useNavigationType()
  const last = useRef({ key, pathname })
  useLayoutEffect(() => {
    const { key: before, pathname: page } = last.current
    if (key === before) return
    last.current = { key, pathname }
    const from = step === NavigationType.Push ? page : step === NavigationType.Replace && pages.get(before)
    if (from) pages.set(key, from)
  }, [key, pathname, step])
}
