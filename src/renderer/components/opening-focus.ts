/** To a panel's own ground, not its first button: what opened is read before it is used. */
export function focusGround(opening: Event) {
  opening.preventDefault()
  ;(opening.currentTarget as HTMLElement).focus({ preventScroll: true })
}
