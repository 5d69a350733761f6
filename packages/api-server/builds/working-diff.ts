// What a Build's agent changed in its working folder, as its device last saw it. It may be a megabyte and changes every
// few seconds while the agent works, so only the Build's room reads it, and once it is open only what differs.
import { nextMoment } from '../conversations/moment.ts'
import type { Store } from '../store/store.ts'
import type { WorkingDiff } from './records.ts'

/** How the text replaced the one before it, which was told at `since`. */
interface Before {
  since: string
  start: number
  end: number
}

/** For a room that has what was told until `knownUntil`, what it lacks. */
export function workingDiff(store: Store, id: string, knownUntil = ''): WorkingDiff {
  const told = store.get<{ diff_told_at: string; diff_before: string | null }>(
    'SELECT diff_told_at, diff_before FROM builds WHERE id = ?',
    id,
  )
  if (knownUntil && told && told.diff_told_at <= knownUntil) return { diff: '', diffKept: 'all' }
  const { diff } = store.get<{ diff: string }>('SELECT diff FROM builds WHERE id = ?', id) ?? { diff: '' }
  const before = told?.diff_before ? (JSON.parse(told.diff_before) as Before) : null
  if (!knownUntil || !before || before.since > knownUntil) return { diff }
  const { start, end } = before
  return { diff: diff.slice(start, diff.length - end), diffKept: { start, end } }
}

export const hasWorkingDiff = (store: Store, { id }: { id: string }) =>
  !!store.get(`SELECT 1 FROM builds WHERE id = ? AND diff <> ''`, id)

/** Devices tell it again and again while their agents work; what is there already isn't written again. */
export function keepWorkingDiff(store: Store, id: string, diff: string) {
  const former = store.get<{ diff: string; diff_told_at: string }>(
    'SELECT diff, diff_told_at FROM builds WHERE id = ?',
    id,
  )
  if (!former || former.diff === diff) return
  const before: Before = { since: former.diff_told_at, ...sharedEnds(former.diff, diff) }
  store.run(
    'UPDATE builds SET diff = ?, diff_told_at = ?, diff_before = ? WHERE id = ?',
    diff,
    nextMoment(store, id),
    JSON.stringify(before),
    id,
  )
}

/** How many characters two texts share at their beginning and, behind that, at their end. */
function sharedEnds(one: string, other: string) {
  const shorter = Math.min(one.length, other.length)
  let start = 0
  while (start < shorter && one.charCodeAt(start) === other.charCodeAt(start)) start++
  let end = 0
  while (
    end < shorter - start &&
    one.charCodeAt(one.length - 1 - end) === other.charCodeAt(other.length - 1 - end)
  )
    end++
  return { start, end }
}
