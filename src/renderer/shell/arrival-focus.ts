import { type RefObject, useLayoutEffect, useRef } from 'react'

/** A screen that leaves may take the focus with it. The next one then has it, so that Tab goes on from there. */
export function useArrivalFocus(pane: RefObject<HTMLElement | null>, pathname: string) {
  const shown = useRef(pathname)
  useLayoutEffect(() => {
    if (shown.current === pathname) return
    shown.current = pathname
    if (document.activeElement === document.body) pane.current?.focus({ preventScroll: true })
  }, [pane, pathname])
}
