import { type ComponentProps, useState } from 'react'

type ButtonElement = ComponentProps<'button'>

/**
 * A browser takes the focus from a button that gets disabled, and leaves the keyboard and a screen reader nowhere. So
 * the one that the founder stands on only says that it does nothing, until they go on. `data-off` is for its look.
 */
export function useHeldFocus(
  { disabled = false, onClick, onFocus, onBlur }: ButtonElement,
  /** What it opened is about to give the focus back. */
  isAwaited = false,
) {
  const [focused, setFocused] = useState(false)
  const held = disabled && (focused || isAwaited)
  return {
    disabled: disabled && !held,
    'aria-disabled': held || undefined,
    'data-off': disabled || undefined,
    onClick: held ? event => event.preventDefault() : onClick,
    onFocus(event) {
      setFocused(true)
      onFocus?.(event)
    },
    onBlur(event) {
      setFocused(false)
      onBlur?.(event)
    },
  } satisfies ButtonElement & { 'data-off': boolean | undefined }
}
