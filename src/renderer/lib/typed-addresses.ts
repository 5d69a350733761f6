/**
 * Gives an address that was typed or followed from outside the key that the router gives the places it makes itself.
 * Without one they all share a key, and with it what is remembered of a place: its filters, its scroll position, its
 * workspace. Begins before the router, which reads the key at the same event.
 */
export function keyTypedAddresses() {
  const onPop = () => {
    if (!window.history.state)
      window.history.replaceState({ usr: null, key: crypto.randomUUID(), idx: null }, '')
  }
  window.addEventListener('popstate', onPop)
  return () => window.removeEventListener('popstate', onPop)
}
