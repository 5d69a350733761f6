import { Refusal } from '../refusal.ts'

const isLocal = ({ hostname }: URL) => /^(localhost|127(\.\d+){3}|\[::1\])$/.test(hostname)

/** Where a secret will be sent: encrypted, unless it stays on this machine. */
export function webAddress(text: string, whose: string): URL {
  const url = URL.canParse(text) ? new URL(text) : null
  if (!url || !/^https?:$/.test(url.protocol) || url.username || url.password)
    throw new Refusal('BAD_REQUEST', `Enter the web address of ${whose}, without a name or password in it.`)
  if (url.protocol === 'http:' && !isLocal(url))
    throw new Refusal('BAD_REQUEST', 'The address must begin with https://, so that nobody reads along.')
  return url
}
