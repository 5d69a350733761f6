type Control = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement

/** A number between two steps is still the number that stands there. */
const isWrong = ({ willValidate, validity }: Control) =>
  willValidate && !validity.valid && !validity.stepMismatch

/** The first field on a page that can't be taken as it stands. */
export const findWrong = (page: Element, form: HTMLFormElement | null = null) =>
  [...page.querySelectorAll<Control>('input, textarea, select')].find(
    control => control.form === form && isWrong(control),
  )

/**
 * Whether the fields that belong to a button can all be taken as they stand. Leads to the first that can't, which says
 * why: what its form does for a submit button, for those that stand in the bar above their fields.
 */
export function fieldsHold(button: HTMLButtonElement): boolean {
  const wrong = findWrong(button.closest('main') ?? document.body, button.form)
  return wrong?.reportValidity() ?? true
}
