// How a connection stands is what its latest check says. Whoever uses it and finds it otherwise tells it here, and the
// clock checks it within a minute: a single use can't tell whether everything fails, or only what it asked for.
import type { Means } from '../means.ts'
import type { Store } from '../store/store.ts'
import { type ConnectionRow, checkOf } from './connection.ts'
import type { Notice } from './outside/ask.ts'

/** The connections to check next. */
export const doubted = new Set<string>()

export const noticeFor =
  ({ store }: Means, { id }: ConnectionRow): Notice =>
  answered => {
    const row = store.get<ConnectionRow>('SELECT * FROM connections WHERE id = ?', id)
    if (row && answered === Boolean(checkOf(row).error)) doubted.add(id)
  }

/** As far as anybody knows at this moment. */
export const stands = (store: Store, id: string) =>
  !doubted.has(id) &&
  !store.get(`SELECT 1 FROM connections WHERE id = ? AND last_check ->> '$.error' IS NOT NULL`, id)

export async function noticing<Result>(notice: Notice, use: () => Promise<Result>): Promise<Result> {
  try {
    const result = await use()
    notice(true)
    return result
  } catch (cause) {
    notice(false)
    throw cause
  }
}
