type Control = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement

/** A number between two steps is still the number that stands there. */
const isWrong = ({ willValidate, validity }: Control) =>
  willValidate && !validity.valid && !validity.stepMismatch

/**
 * Whether the fields that belong to a button can all be taken as they stand. Leads to the first that can't, which says
 * why: what its form does for a submit button, for those that stand in the bar above their fields.
 */
export function fieldsHold(button: HTMLButtonElement): boolean {
  const page = button.closest('main') ?? document.body
  const wrong = [...page.querySelectorAll<Control>('input, textarea, select')].find(
    control => control.form === button.form && isWrong(control),
  )
  return wrong?.reportValidity() ?? true
}
