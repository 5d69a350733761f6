import { useEffect, useEffectEvent } from 'react'

type Modifiers = Pick<KeyboardEvent, 'metaKey' | 'ctrlKey' | 'altKey' | 'shiftKey'>

/** A press of a key or button without any modifier. */
export const isPlain = (press: Modifiers) =>
  !press.metaKey && !press.ctrlKey && !press.altKey && !press.shiftKey

/** A form stands over the window. Keys that lead elsewhere would throw away what is typed there without a question. */
export const isFormOpen = () => document.querySelector('[aria-modal=true] form') !== null

/** Hears every key of the window. */
export function useKeydown(onPress: (press: KeyboardEvent) => void, enabled = true) {
  const pressed = useEffectEvent(onPress)
  useEffect(() => {
    if (!enabled) return
    const listener = (press: KeyboardEvent) => pressed(press)
    window.addEventListener('keydown', listener)
    return () => window.removeEventListener('keydown', listener)
  }, [enabled])
}

const WRITES = 'input, textarea, select, [contenteditable]:not([contenteditable=false])'

/** In these a letter looks for an entry. */
const OPEN_LIST = '[role=listbox], [role=menu]'

/** False says that the key meant nothing here, and lets it pass on. */
export type KeyActions = Partial<Record<string, () => unknown>>

/**
 * The single-letter keys of a screen ("j", "a"), wherever the focus is but in a text. Nothing happens while a
 * word is being composed, with a modifier held, or when something nearer has already taken the key.
 */
export function useKeys(actions: KeyActions) {
  useKeydown(press => {
    if (press.defaultPrevented || press.isComposing || press.metaKey || press.ctrlKey || press.altKey) return
    if (press.target instanceof Element && press.target.closest(`${WRITES}, ${OPEN_LIST}`)) return
    const act = actions[press.key.length === 1 ? press.key.toLowerCase() : press.key]
    if (act && act() !== false) press.preventDefault()
  })
}
