import { useState } from 'react'

/**
 * Gives the focus back to whatever had it when the dialog appeared. For dialogs that exist only while they are
 * open: the library knows no trigger to return to then.
 */
export function useFocusReturn() {
  const [opener] = useState(() => document.activeElement)
  return (event: Event) => {
    event.preventDefault()
    if (opener instanceof HTMLElement && opener.isConnected) opener.focus()
  }
}
