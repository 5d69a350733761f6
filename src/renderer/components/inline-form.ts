import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'

/**
 * For a form that opens on the page itself: its first field takes the focus. Escape closes it and nothing around it, and
 * whoever stands in it goes back to the button that opened it, or to that button's successor where the form had taken
 * its place. Give its element the ref.
 */
export function useInlineForm<Form extends HTMLElement>(
  /** Null while closing would lose what was typed: Escape then leaves everything as it is. */
  onClose: (() => void) | null,
  /** Opened just now: one that was left open takes no focus from whoever comes back. */
  isNew = true,
) {
  const form = useRef<Form>(null)
  const [opener] = useState(() => document.activeElement)

  const leave = useEffectEvent((press: KeyboardEvent) => {
    if (press.key !== 'Escape' || press.isComposing || !(press.target instanceof Element)) return
    // An open list of suggestions is nearer. Lists and menus that are drawn elsewhere aren't inside.
    if (!form.current?.contains(press.target) || press.target.matches('[aria-expanded=true]')) return
    press.preventDefault()
    press.stopPropagation()
    onClose?.()
  })
  useEffect(() => {
    const listener = (press: KeyboardEvent) => leave(press)
    // Before the drawer that it may lie in, which listens on the document.
    window.addEventListener('keydown', listener, true)
    return () => window.removeEventListener('keydown', listener, true)
  }, [])

  // biome-ignore lint/correctness/useExhaustiveDependencies: only when it opens
  useLayoutEffect(() => {
    if (isNew) form.current?.querySelector<HTMLElement>('input, textarea, button')?.focus()
  }, [])
  useLayoutEffect(() => {
    const element = form.current
    const place = element?.parentElement
    return () => {
      if (!element?.contains(document.activeElement)) return
      queueMicrotask(() => {
        if (document.activeElement === document.body) successorOf(opener, place)?.focus()
      })
    }
  }, [opener])
  return form
}

function successorOf(opener: Element | null, place: Element | null | undefined) {
  const buttons = opener?.isConnected ? [opener] : [...(place?.querySelectorAll('button') ?? [])]
  const found = buttons.find(button => button === opener || button.textContent === opener?.textContent)
  return found instanceof HTMLElement && found !== document.body ? found : null
}
