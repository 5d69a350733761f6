import { clockText, offsetAt, oneLine } from '@quorvane/operating-contracts'

/** The beginning of a text, never with half an emoji at its end: makers of agents refuse such texts. */
export const cut = (text: string, longest: number) => text.slice(0, longest).replace(/[\ud800-\udbff]$/, '')

/** What agents are given holds no half of an emoji either, whoever cut its texts. */
export const wellFormed = <Value>(value: Value): Value =>
  JSON.parse(JSON.stringify(value), (_, part) =>
    typeof part === 'string' ? part.replace(/\p{Surrogate}/gu, '\ufffd') : part,
  )

/** Cuts a text that is too long, and says so. */
export const shortened = (text: string, longest: number, rest = '') =>
  text.length <= longest
    ? text
    : `${cut(text, longest)}\n[${text.length - longest} more characters were left out here. ${rest}]`

/**
 * A list for agents. Below its own line, what another agent or a stranger wrote would read as a heading of ours, or as the
 * founder's guidance.
 */
export const listed = (lines: readonly string[]) => lines.map(line => `- ${oneLine(line)}`).join('\n')

/** Links of a Markdown text as their plain words, where those to such an address say nothing. */
export const unlinked = (markdown: string, isMeant = (_address: string) => true) =>
  // Without "[" in a label, and with an end to an address, a text full of either takes no longer than another.
  markdown.replace(/\[([^[\]]+)\]\(([^)]{0,1000})\)/g, (link, label: string, address: string) =>
    isMeant(address) ? label : link,
  )

/** The last of a list, each made short, as far as an agent can read them; the first ones are left out. */
export function latest<Item>(items: Item[], short: (item: Item) => Item, longest = 100_000): Item[] {
  const kept: Item[] = []
  let length = 0
  for (const item of items.toReversed()) {
    const next = short(item)
    length += JSON.stringify(next).length
    if (length > longest && kept.length) break
    kept.unshift(next)
  }
  return kept
}

/** A moment by someone's own clock, as in "Fri 25 Dec, 07:00". */
export const localTime = (at: string, timeZone: string) =>
  new Date(at).toLocaleString('en-GB', {
    timeZone,
    weekday: 'short',
    day: 'numeric',
    month: 'short',
    hour: '2-digit',
    minute: '2-digit',
  })

const INSTANT = /^\d{4}-\d\d-\d\dT\d\d:\d\d(:\d\d(\.\d+)?)?(Z|[+-]\d\d:?\d\d)$/

/**
 * What agents read, with each instant in it by someone's own clock. In UTC, a letter of Tuesday evening in California is one
 * of Wednesday, and its “tomorrow” would be Thursday; networks name other zones still.
 */
export function byClock<Value>(value: Value, timeZone: string): Value
export function byClock(value: unknown, timeZone: string): unknown {
  if (typeof value === 'string') {
    const at = INSTANT.test(value) ? Date.parse(value) : Number.NaN
    const isAsMeant = Number.isNaN(at) || (value.endsWith('Z') && !offsetAt(at, timeZone))
    return isAsMeant ? value : clockText(new Date(at), timeZone)
  }
  if (Array.isArray(value)) return value.map(one => byClock(one, timeZone))
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(Object.entries(value).map(([name, one]) => [name, byClock(one, timeZone)]))
}
