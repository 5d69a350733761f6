// A letter as a mailbox keeps it: bytes, one character each, and what IMAP tells of its parts.

export interface Kept {
  /** Of the letter itself; each folder numbers its letters by itself. */
  number: number
  thread: string
  at: Date
  /** Its bytes, one character each. */
  raw: string
  labels: string[]
  head: Record<string, string>
}

export interface Part {
  /** Of its head, in their order; some names stand there several times. */
  lines: string[]
  head: Record<string, string>
  body: string
  parts: Part[]
}

export function partOf(raw: string): Part {
  const end = raw.indexOf('\r\n\r\n')
  const lines = (end < 0 ? raw : raw.slice(0, end)).replace(/\r\n[ \t]+/g, ' ').split('\r\n')
  const head = headOf(lines)
  const body = end < 0 ? '' : raw.slice(end + 4)
  const boundary = /^multipart\/.*boundary="?([^";]+)/i.exec(head['content-type'] ?? '')?.[1]
  const inner = boundary ? `\r\n${body}`.split(`\r\n--${boundary}`).slice(1) : []
  return {
    lines,
    head,
    body,
    parts: inner.filter(part => !part.startsWith('--')).map(part => partOf(part.slice(2))),
  }
}

const headOf = (lines: string[]): Record<string, string> =>
  Object.fromEntries(
    lines.map(line => [
      line.slice(0, line.indexOf(':')).toLowerCase(),
      line.slice(line.indexOf(':') + 1).trim(),
    ]),
  )

/** As `BODY[…]` asks for it: all of it, its head or some lines of that, or a part by its number. */
export function sectionOf(raw: string, section: string): string {
  const [, numbers = '', asked = ''] = /^([\d.]*?)\.?([a-z].*)?$/i.exec(section) ?? []
  const whole = partOf(raw)
  const part = numbers
    .split('.')
    .filter(Boolean)
    .reduce((at, number) => at.parts[Number(number) - 1] ?? at, whole)
  const fields = /^HEADER\.FIELDS \((.*)\)/i.exec(asked)?.[1]
  if (fields) {
    const names = fields.replaceAll('"', '').toLowerCase().split(' ')
    const lines = part.lines.filter(line => names.includes(line.slice(0, line.indexOf(':')).toLowerCase()))
    return `${lines.map(line => `${line}\r\n`).join('')}\r\n`
  }
  if (/^(HEADER|MIME)$/i.test(asked)) return raw.slice(0, raw.indexOf('\r\n\r\n') + 4)
  return section === '' ? raw : part.body
}

export const quoted = (words: string | undefined) =>
  words === undefined ? 'NIL' : `"${words.replace(/[\\"]/g, '\\$&')}"`

/** "text/plain; charset=utf-8" as `BODYSTRUCTURE` tells it. */
function valued(line: string): { value: string; parameters: string } {
  const [value = '', ...rest] = line.split(';')
  const pairs = rest.flatMap(one => {
    const [name = '', ...given] = one.trim().split('=')
    return name ? [quoted(name), quoted(given.join('=').replaceAll('"', ''))] : []
  })
  return { value: value.trim(), parameters: pairs.length ? `(${pairs.join(' ')})` : 'NIL' }
}

export function structureOf({ head, body, parts }: Part): string {
  const { value, parameters } = valued(head['content-type'] ?? 'text/plain')
  const [type = '', subtype = ''] = value.split('/').map(quoted)
  const shown = head['content-disposition'] && valued(head['content-disposition'])
  const disposition = shown ? `(${quoted(shown.value)} ${shown.parameters})` : 'NIL'
  if (parts.length)
    return `(${parts.map(structureOf).join('')} ${subtype} ${parameters} ${disposition} NIL NIL)`
  const encoding = quoted(head['content-transfer-encoding'] ?? '7bit')
  const more = /^text/i.test(value)
    ? ` ${body.split('\n').length}`
    : /rfc822$/i.test(value)
      ? ` NIL ${structureOf(partOf(body))} 1`
      : ''
  return `(${type} ${subtype} ${parameters} NIL NIL ${encoding} ${body.length}${more} NIL ${disposition} NIL NIL)`
}
