// A screen is one document: links, forms and new windows lead nowhere, in the preview and on the canvas.

const pressedOn = (event: Event, selector: string) =>
  event
    .composedPath()
    .find(place => place instanceof Element)
    ?.closest(selector)

function targetOnPage(link: Element, address: string): Element | null {
  if (!/^#./.test(address)) return null
  const page = link.getRootNode() as Document | ShadowRoot
  const id = address.slice(1)
  try {
    return page.getElementById(id) ?? page.getElementById(decodeURIComponent(id))
  } catch {
    return null
  }
}

/**
 * The canvas's frames drop a form before its own scripts hear of it. So the browser never submits one: the form is
 * told, and closes its dialog if that is what it is for.
 */
function submit(this: HTMLFormElement, submitter: HTMLButtonElement | HTMLInputElement | null = null): void {
  if (!this.noValidate && !submitter?.formNoValidate && !this.reportValidity()) return
  const event = new SubmitEvent('submit', { bubbles: true, cancelable: true, submitter })
  const goesOn = this.dispatchEvent(event)
  if (goesOn && (submitter?.getAttribute('formmethod') ?? this.method) === 'dialog')
    this.closest('dialog')?.close(submitter?.value)
}

/** `silent` also keeps the page's own scripts from hearing of a press on a link that leads away. */
export function keepOnPage(silent = false): void {
  document.addEventListener(
    'click',
    event => {
      const link = pressedOn(event, 'a[href]')
      if (!link) return
      // Even "#part" would leave: addresses start from the document's base, not from the document.
      event.preventDefault()
      const target = targetOnPage(link, link.getAttribute('href')!)
      if (target) target.scrollIntoView()
      else if (silent) event.stopPropagation()
    },
    true,
  )
  HTMLFormElement.prototype.requestSubmit = submit
  addEventListener('click', event => {
    const button = pressedOn(event, 'button, input') as HTMLButtonElement | null | undefined
    if (event.defaultPrevented || button?.type !== 'submit' || !button.form) return
    event.preventDefault()
    button.form.requestSubmit(button)
  })
  // What is left: the Enter key in a form without a button.
  addEventListener('submit', event => event.isTrusted && event.preventDefault())
  window.open = () => null
}
