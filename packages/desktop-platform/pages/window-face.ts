// @ts-nocheck: this function runs in the window's isolated context, as text, where this package has no types.

/**
 * The menu, the message boxes and the passing notes of the window. They stand in a closed shadow root that only this
 * context can enter, above everything that the page shows, and leave nothing behind.
 */
export function createWindowFace() {
  // The colours of the application, by value: a page can't change these.
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(`
    dialog { margin: 0; padding: 0; border: 1px solid light-dark(#d5d0c5, #46423c); border-radius: 10px;
      color: light-dark(#211f1b, #ede9e2); background: light-dark(#fffefc, #2a2724);
      font: 13px/1.4 'Inter Variable', system-ui, sans-serif; box-shadow: 0 12px 32px rgb(0 0 0 / .22); outline: 0; user-select: none }
    dialog::backdrop { background: transparent }
    button { font: inherit; color: inherit; background: none; border: 0; border-radius: 6px; text-align: start }
    .menu { top: 6px; left: 6px; overflow: visible }
    .titles { display: flex; padding: 4px }
    .titles > div { position: relative }
    .titles button { padding: 5px 10px }
    [aria-expanded=true], [role=menuitem]:focus { outline: 0; background: light-dark(#ebe8e1, #3b3733) }
    [role=menu] { position: absolute; top: calc(100% + 6px); left: -4px; min-width: 232px; padding: 5px;
      border: 1px solid light-dark(#d5d0c5, #46423c); border-radius: 10px; background: light-dark(#fffefc, #2a2724);
      box-shadow: 0 12px 32px rgb(0 0 0 / .22) }
    [role=menu] button { display: flex; justify-content: space-between; gap: 32px; width: 100%; padding: 5px 10px;
      white-space: nowrap }
    [role=menu] span { color: light-dark(#686156, #a39b8e) }
    hr { margin: 5px 8px; border: 0; border-top: 1px solid light-dark(#e3dfd6, #46423c) }
    .note { inset: 14px 0 auto; width: max-content; max-width: min(560px, 80vw); margin: 0 auto; padding: 8px 14px;
      border: 0; border-radius: 8px; overflow-wrap: anywhere; pointer-events: none; color: light-dark(#f7f4ee, #201e1a);
      background: light-dark(#33302a, #ece8e0); font: 13px/1.4 'Inter Variable', system-ui, sans-serif }
    .message { margin: auto; padding: 22px 24px 18px; width: min(380px, 80vw) }
    .message::backdrop { background: rgb(0 0 0 / .28) }
    .message p { margin: 0 0 18px; white-space: pre-line; user-select: text; font-size: 14px }
    .message div { display: flex; justify-content: flex-end; gap: 8px }
    .message button { padding: 6px 16px; border: 1px solid light-dark(#8e877a, #807869) }
    .message button:focus-visible { outline: 2px solid light-dark(#2f4f9e, #a3b8f0); outline-offset: 1px }`)

  const element = (name, properties = {}, children = []) => {
    const made = Object.assign(document.createElement(name), properties)
    made.append(...children)
    return made
  }

  /** Stands until the host that it gives is removed. */
  const place = content => {
    const host = element('div')
    // The colours follow the mode that the page chose.
    host.style.cssText = 'all: initial !important; color-scheme: inherit !important'
    const root = host.attachShadow({ mode: 'closed' })
    root.adoptedStyleSheets = [sheet]
    root.append(content)
    document.documentElement.append(host)
    return host
  }

  /** Shows one dialog at a time; the promise ends when it is closed. */
  let closeLast = () => {}
  const show = (dialog, start) =>
    new Promise(done => {
      closeLast()
      const host = place(dialog)
      closeLast = () => dialog.open && dialog.close()
      dialog.addEventListener('close', () => {
        host.remove()
        done(dialog.returnValue)
      })
      // Keys pressed here are not meant for the page.
      for (const name of ['keydown', 'keyup']) dialog.addEventListener(name, event => event.stopPropagation())
      dialog.showModal()
      start()
    })

  async function showMessage({ message, buttons }) {
    const dialog = element('dialog', { className: 'message' })
    dialog.setAttribute('role', 'alertdialog')
    const choices = buttons.map((label, index) =>
      element('button', {
        textContent: label,
        onclick: event => event.isTrusted && dialog.close(String(index)),
      }),
    )
    dialog.append(element('p', { textContent: message }), element('div', {}, choices))
    const chosen = await show(dialog, () => choices[0].focus())
    return chosen === '' ? buttons.length - 1 : Number(chosen)
  }

  /** Asks for nothing, and leaves by itself. */
  function showNote({ text }) {
    const note = element('div', { className: 'note', role: 'status', popover: 'manual' })
    const host = place(note)
    note.showPopover()
    // A screen reader tells what changes in a place that it knows.
    requestAnimationFrame(() => note.append(text))
    setTimeout(() => host.remove(), 8000)
  }

  /** Gives the command that was chosen, or null. */
  async function showMenu({ menus }) {
    const dialog = element('dialog', { className: 'menu', ariaLabel: 'Application menu' })
    const titles = element('div', { className: 'titles', role: 'menubar' })
    let current = -1
    const itemsOf = () => [...titles.querySelectorAll('[role=menuitem]')]
    const open = index => {
      current = (index + menus.length) % menus.length
      ;[...titles.children].forEach((place, at) => {
        place.querySelector('[role=menu]')?.remove()
        place.firstChild.ariaExpanded = String(at === current)
        if (at === current) place.append(listOf(menus[at]))
      })
      itemsOf()[0]?.focus()
    }
    const listOf = ({ label, items }) => {
      const list = element('div', { role: 'menu', ariaLabel: label })
      list.append(
        ...items.map(item => {
          if (item.separator) return element('hr')
          const button = element('button', { role: 'menuitem', tabIndex: -1, textContent: item.label }, [
            element('span', { textContent: item.keys ?? '' }),
          ])
          button.onclick = event => event.isTrusted && dialog.close(String(item.id))
          button.onpointermove = () => button.focus()
          return button
        }),
      )
      return list
    }
    menus.forEach(({ label }, index) => {
      const title = element('button', { textContent: label, tabIndex: -1, ariaHasPopup: 'menu' })
      title.onclick = () => open(index)
      title.onpointerenter = () => open(index)
      titles.append(element('div', {}, [title]))
    })
    dialog.append(titles)
    dialog.onclick = event => event.target === dialog && dialog.close()
    dialog.onkeydown = event => {
      const items = itemsOf()
      const at = items.findIndex(item => item.matches(':focus'))
      const move = { ArrowDown: at + 1, ArrowUp: at - 1, Home: 0, End: -1 }[event.key]
      if (move !== undefined) items.at(move % items.length)?.focus()
      else if (event.key === 'ArrowRight') open(current + 1)
      else if (event.key === 'ArrowLeft') open(current - 1)
      else if (event.key === 'F10' || event.key === 'Alt') dialog.close()
      else if (event.key.length === 1 && !event.ctrlKey) {
        const starts = item => item.textContent.toLowerCase().startsWith(event.key.toLowerCase())
        ;[...items.slice(at + 1), ...items.slice(0, at + 1)].find(starts)?.focus()
        return
      } else return
      event.preventDefault()
    }
    const chosen = await show(dialog, () => open(0))
    return chosen === '' ? null : Number(chosen)
  }

  return { showMessage, showNote, showMenu }
}
