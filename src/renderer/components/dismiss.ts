import { type RefObject, useEffect, useEffectEvent } from 'react'

const FLOATING = '[role=listbox], [role=menu], [role=dialog]'

/** Closes a popover on a press outside it. Lists, menus and dialogs it opened are drawn elsewhere but are its own. */
export function useDismiss(open: boolean, refs: RefObject<Element | null>[], onClose: () => void) {
  const pressed = useEffectEvent((event: MouseEvent) => {
    if (!(event.target instanceof Element)) return
    const target = event.target
    if (refs.some(ref => ref.current?.contains(target))) return
    if (target.closest(FLOATING)) return
    // While a list is open nothing else takes a press: this one only closes the list.
    if (target === document.documentElement) return
    onClose()
  })
  useEffect(() => {
    if (!open) return
    const listener = (event: MouseEvent) => pressed(event)
    document.addEventListener('mousedown', listener, true)
    return () => document.removeEventListener('mousedown', listener, true)
  }, [open])
}
