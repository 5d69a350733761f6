const LONGEST = 100

/** Where the extension begins; a name's first character never begins one. */
const stemEnd = (name: string): number => (name.lastIndexOf('.') > 0 ? name.lastIndexOf('.') : name.length)

function shorten(name: string): string {
  if (name.length <= LONGEST) return name
  const end = stemEnd(name)
  const extension = name.length - end <= LONGEST / 2 ? name.slice(end) : ''
  return name.slice(0, LONGEST - extension.length) + extension
}

/** A plain file name that none of `taken` (in lower case) has; it is added to them. */
export function safeDocumentName(name: string, taken: Set<string>): string {
  const plain = name
    .slice(Math.max(name.lastIndexOf('/'), name.lastIndexOf('\\')) + 1)
    .replace(/[^A-Za-z0-9._ -]+/g, '-')
    .replace(/^[.\s-]+/, '')
    .trim()
  const safe = shorten(plain) || 'document'
  const end = stemEnd(safe)
  let free = safe
  for (let n = 2; taken.has(free.toLowerCase()); n++) free = `${safe.slice(0, end)}-${n}${safe.slice(end)}`
  taken.add(free.toLowerCase())
  return free
}
