// How a connection stands is one fact, its latest check: by the founder's hand, by the clock, or by a use that found the
// key refused. Settings, Home, the bell and the brief all read it.
import type { Means } from '../means.ts'
import { notify, settle } from '../notifications/notify.ts'
import { KeyRefused, Refusal } from '../refusal.ts'
import { announce, type ConnectionRow, checkOf, findConnection, isUnchanged } from './connection.ts'
import { refusedTrouble } from './connection-troubles.ts'
import type { Check } from './records.ts'

/** How a connection of some kind stands now; refused when it can't be used. */
export type Look = (services: Means, row: ConnectionRow) => Promise<Check>

/**
 * Says nothing about a connection that was saved anew while the check was under way. Open windows hear only of news: they
 * read all again, also the inbox, and X takes money for each look.
 */
export function saveCheck({ store }: Means, row: ConnectionRow, check: Check, isNews = true) {
  const { id, workspace_id: workspaceId } = row
  store.write(touch => {
    if (!isUnchanged(store, row)) return
    const before = checkOf(findConnection(store, workspaceId, row.kind, id))
    const checked = { ...row, last_check: JSON.stringify(check) }
    store.run('UPDATE connections SET last_check = ? WHERE id = ?', checked.last_check, id)
    if (!check.refused) settle(store, touch, workspaceId, id)
    else if (!before.refused) {
      const { title, detail: body, route } = refusedTrouble(checked)
      notify(store, touch, workspaceId, { kind: 'connection_pending', title, body, route, waitsFor: id })
    }
    if (isNews) announce(touch, workspaceId)
  })
}

/** In whatever order a tool server lists what it offers. */
export const isAlike = (one: Check, other: Check) => essence(one) === essence(other)

const essence = (check: Check) =>
  JSON.stringify({ ...check, at: '' }, (_, value) =>
    Array.isArray(value) ? value.map(part => JSON.stringify(part)).sort() : value,
  )

/** Tells also that it failed; what was known before stays known. */
export const lookAgain = (services: Means, row: ConnectionRow, look: Look): Promise<Check> =>
  look(services, row).catch(cause => {
    if (!(cause instanceof Refusal)) throw cause
    return {
      ...checkOf(row),
      at: services.store.now().toISOString(),
      error: cause.message,
      refused: cause instanceof KeyRefused || undefined,
    }
  })

export const checkAgain = async (services: Means, row: ConnectionRow, look: Look) =>
  saveCheck(services, row, await lookAgain(services, row, look))
