/** On the field in which the messages of a room are written. */
export const MESSAGE_FIELD = { 'data-message-field': '' }

/**
 * Lets the founder write on where they answered something that goes with its answer; called before that. Whoever went
 * elsewhere meanwhile stays there.
 */
export function writeOnBeside(answered: Element | null): () => void {
  let place = answered
  while (place && !place.querySelector('[data-message-field]')) place = place.parentElement
  const field = place?.querySelector<HTMLElement>('[data-message-field]')
  return () => {
    const { activeElement, body } = document
    if (activeElement === body || answered?.contains(activeElement)) field?.focus({ preventScroll: true })
  }
}
