import { useState } from 'react'

/**
 * Gives the focus back to whatever had it when the dialog appeared. For dialogs that exist only while they are
 * open: the library knows no trigger to return to then.
 */
export function useFocusReturn() {
  const [opener] = useState(() => document.activeElement)
  return (event: Event) => {
    event.preventDefault()
    // Whoever closed it may have gone on already, to the next record's dialog for one.
    if (document.activeElement !== document.body) return
    // It may have gone with the screen that held it; the pane then keeps the keyboard's place.
    const target = opener?.isConnected && opener !== document.body ? opener : document.querySelector('main')
    if (target instanceof HTMLElement) target.focus()
  }
}
