const OPENABLE = new Set(['https:', 'http:', 'mailto:'])

/** Addresses that may leave the application for the system's browser or mail program. */
export function isExternalUrlAllowed(address: string): boolean {
  if (!URL.canParse(address)) return false
  const { protocol, username, password } = new URL(address)
  return OPENABLE.has(protocol) && !username && !password
}
