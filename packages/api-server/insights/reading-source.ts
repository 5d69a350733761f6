// Which numbers on record are of one source. A day's number takes the place of the one that its source gave before, and is
// added to those of other sources, so whoever records it says which of the two it is.
import { Refusal } from '../refusal.ts'
import type { Store } from '../store/store.ts'

/** Of earlier records nobody said it: those are told apart by their words. */
const BY_WORDS = '~'
const SAID = '='

const folded = (source: string) => source.trim().toLowerCase()
/** What stands behind a comma, as in "Stripe, payout list", says where in the source. */
const nameOf = (source: string) => folded(source.split(',')[0]!)

/** The source without what stands behind its comma; null where nothing does. */
export const wholeSourceOf = (source: string): string | null =>
  source.includes(',') ? source.split(',')[0]!.trim() : null

const wordsOf = (source: string) => new Set(folded(source).match(/[\p{L}\p{N}]+/gu) ?? [source])

/** By the `source_key` of two numbers. */
export function isSameSource(one: string, other: string): boolean {
  if (one === other) return true
  if (!one.startsWith(BY_WORDS) || !other.startsWith(BY_WORDS)) return false
  const [fewer, more] = [wordsOf(one), wordsOf(other)].sort((a, b) => a.size - b.size)
  return [...fewer!].every(word => more!.has(word))
}

interface Named {
  source: string
  /** Said by the agent. */
  isNew: boolean
  /** Its numbers are added to those of other sources, so that one source under two names would count twice. */
  isAdded: boolean
}

/** The key of a source that an agent names; refuses one that may be known under another name. */
export function sourceKeyOf(store: Store, metricId: string, { source, isNew, isAdded }: Named): string {
  const known = store.all<{ source: string; source_key: string }>(
    'SELECT source, source_key FROM readings WHERE metric_id = ? GROUP BY 1, 2 ORDER BY max(rowid) DESC',
    metricId,
  )
  const same = known.find(one => folded(one.source) === folded(source))
  if (same) return same.source_key
  const alike = isNew ? [] : known.filter(one => nameOf(one.source) === nameOf(source))
  const [key, ...others] = new Set(alike.map(one => one.source_key))
  if (key && !others.length) return key
  if (isNew || !isAdded || !known.length) return SAID + folded(source)
  const names = known.slice(0, 20).map(one => `“${one.source}”`)
  throw new Refusal(
    'BAD_REQUEST',
    `This metric has numbers from ${names.join(', ')}. Name the source so, or say with isNewSource that “${source}” is another one, whose numbers are added to those.`,
  )
}
