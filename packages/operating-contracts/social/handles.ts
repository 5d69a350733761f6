/** Folders in which networks keep the profiles of people. */
const FOLDERS = new Set(['in', 'u', 'user', 'profile'])

/** A person's name on a network, also out of "@ada" or the address of a profile; empty where it names nobody. */
export function handleName(written: string): string {
  const [address = ''] = written.trim().split(/[?#]/)
  const isLink = /^https?:\/\//i.test(address)
  const parts = address
    .replace(/^https?:\/\//i, '')
    .split('/')
    .filter(Boolean)
  const hasHost = isLink || (parts.length > 1 && parts[0]!.includes('.'))
  const [name = ''] = parts
    .slice(hasHost ? 1 : 0)
    .filter((part, at, { length }) => at === length - 1 || !FOLDERS.has(part))
  return /\.php$/.test(name) ? '' : name.replace(/^@/, '')
}

export const isSameHandle = (one: string, other: string) =>
  handleName(one) !== '' && handleName(one).toLowerCase() === handleName(other).toLowerCase()
