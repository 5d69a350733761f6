import { type RefObject, useLayoutEffect, useRef } from 'react'
import { NavigationType, useLocation, useNavigationType } from 'react-router'

/** Going back finds a screen where it was left; a new one starts at its top. */
export function useScrollMemory(pane: RefObject<HTMLElement | null>) {
  const { key, pathname } = useLocation()
  const back = useNavigationType() === NavigationType.Pop
  const places = useRef(new Map<string, number>())

  // biome-ignore lint/correctness/useExhaustiveDependencies: a change of place is the occasion
  useLayoutEffect(() => {
    const element = pane.current
    if (!element) return
    element.scrollTop = back ? (places.current.get(key) ?? 0) : 0
    const remember = () => places.current.set(key, element.scrollTop)
    element.addEventListener('scroll', remember, { passive: true })
    return () => element.removeEventListener('scroll', remember)
  }, [pathname, key, pane])
}
