import { type RefObject, useLayoutEffect, useRef } from 'react'
import { NavigationType, useLocation, useNavigationType } from 'react-router'

/**
 * A screen that leaves may take the focus with it. The next one then has it, so that Tab goes on from there; whoever
 * goes back stands on the link that led away.
 */
export function useArrivalFocus(pane: RefObject<HTMLElement | null>) {
  const { key, pathname } = useLocation()
  const back = useNavigationType() === NavigationType.Pop
  const shown = useRef(pathname)
  const links = useRef(new Map<string, string>())
  useLayoutEffect(() => {
    const element = pane.current
    if (!element) return
    const { activeElement, body } = document
    if (shown.current !== pathname && (activeElement === body || activeElement === element)) {
      const left = back && links.current.get(key)
      const link = left && element.querySelector<HTMLElement>(`a[href="${CSS.escape(left)}"]`)
      ;(link || element).focus({ preventScroll: true })
    }
    shown.current = pathname
    const remember = ({ target }: FocusEvent) => {
      const address = (target as Element).closest('a')?.getAttribute('href')
      if (address) links.current.set(key, address)
    }
    element.addEventListener('focusin', remember)
    return () => element.removeEventListener('focusin', remember)
  }, [pane, key, pathname, back])
}
