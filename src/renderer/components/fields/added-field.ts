import { flushSync } from 'react-dom'

const FIELDS = 'input, textarea'

/** Whoever adds a row goes on in its first field. What it begins with is selected, to be typed over. */
export function goToAdded(button: HTMLButtonElement, add: () => void) {
  const place = button.closest('section, fieldset, form') ?? document.body
  const before = new Set(place.querySelectorAll(FIELDS))
  flushSync(add)
  const added = [...place.querySelectorAll<HTMLInputElement>(FIELDS)].find(field => !before.has(field))
  added?.focus()
  added?.select()
}
