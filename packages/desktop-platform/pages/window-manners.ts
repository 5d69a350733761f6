// @ts-nocheck: these functions run in the window's isolated contexts, as text, where this package has no types.

/** In every frame: real key presses become menu commands, wherever the focus is. */
export function watchKeys({ send, accelerators, swallowed }) {
  const tell = message => globalThis[send](JSON.stringify(message))
  const nameOf = event =>
    [
      event.ctrlKey && 'Ctrl',
      event.metaKey && 'Meta',
      event.altKey && 'Alt',
      event.shiftKey && 'Shift',
      event.key,
    ]
      .filter(Boolean)
      .join('+')
      .toLowerCase()
  const macOS = navigator.platform.startsWith('Mac')
  let altAlone = false

  window.addEventListener('pointerdown', () => {
    altAlone = false
  })
  window.addEventListener('keydown', event => {
    altAlone = event.key === 'Alt' && !event.repeat && !event.ctrlKey && !event.metaKey && !event.shiftKey
    if (!event.isTrusted || event.isComposing || event.defaultPrevented) return
    const name = nameOf(event)
    const command = accelerators[name]
    if (command === undefined && name !== 'f10' && !swallowed.includes(name)) return
    event.preventDefault()
    if (name === 'f10') tell({ kind: 'menu' })
    else if (command !== undefined && !event.repeat) tell({ kind: 'command', id: command })
  })
  window.addEventListener('keyup', event => {
    if (!event.isTrusted || event.key !== 'Alt' || !altAlone || macOS) return
    altAlone = false
    event.preventDefault()
    tell({ kind: 'menu' })
  })
}

/**
 * Blank pages and those that a script makes up ask the network for nothing, so its guard never sees them. Where no
 * navigation is wanted at all, this also spares the page from waiting for a refused one.
 */
export function stayOnPage({ guarded }) {
  navigation.addEventListener('navigate', event => {
    const leaves = !event.destination.sameDocument && event.downloadRequest === null
    if (leaves && !(guarded && /^https?:/.test(event.destination.url))) event.preventDefault()
  })
}

/** In the page itself, before its scripts: no window opens, the address is reported instead. */
export function reportNewWindows(channel) {
  window.open = url => {
    const detail = new URL(url ?? 'about:blank', document.baseURI).href
    window.dispatchEvent(new CustomEvent(`${channel}:open`, { detail }))
    return null
  }
}

/** In the main frame: what a window of the desktop does and a page in a browser does not. */
export function startWindowManners({ tell }, channel) {
  const open = url => tell({ kind: 'open', url })
  window.addEventListener(`${channel}:open`, ({ detail }) => open(String(detail)))
  const follow = event => {
    const link = event.composedPath().find(node => node.localName === 'a' && node.href)
    if (!link || event.defaultPrevented || event.button === 2) return
    const elsewhere =
      link.protocol === 'mailto:' || (link.target && !/^_(self|top|parent)$/.test(link.target))
    if (!elsewhere && event.button !== 1 && !event.ctrlKey && !event.metaKey && !event.shiftKey) return
    event.preventDefault()
    open(String(link.href))
  }
  window.addEventListener('click', follow)
  window.addEventListener('auxclick', follow)
  // A file dropped beside its target would take the application's place.
  for (const name of ['dragover', 'drop'])
    window.addEventListener(name, event => event.defaultPrevented || event.preventDefault())
  // The place can't be read when the window is gone, so it is noted whenever it may have changed.
  const moved = seen => {
    const { availLeft: left, availTop: top, availWidth: width, availHeight: height } = screen
    tell({ kind: 'moved', room: { left, top, width, height }, ...seen })
  }
  moved()
  for (const name of ['resize', 'focus', 'blur']) window.addEventListener(name, () => moved())
  document.addEventListener('visibilitychange', () => moved({ hidden: document.hidden }))

  return {
    copyText({ text }) {
      let copied = false
      const put = event => {
        event.clipboardData.setData('text/plain', text)
        event.preventDefault()
        event.stopImmediatePropagation()
        copied = true
      }
      window.addEventListener('copy', put, true)
      document.execCommand('copy')
      window.removeEventListener('copy', put, true)
      return copied
    },
    showBanner: ({ title, body, icon }) =>
      new Promise(done => {
        if (Notification.permission !== 'granted') return done('The system does not allow notifications.')
        const banner = new Notification(title, { body, icon })
        banner.onclick = () => {
          banner.close()
          done('clicked')
        }
        banner.onclose = () => done('closed')
        banner.onerror = () => done('The notification failed.')
      }),
  }
}
