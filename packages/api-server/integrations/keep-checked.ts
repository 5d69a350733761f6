// What a failed check says of a connection holds replies, operations and readings back, so it is tried again until the
// system answers: nobody should have to press "Check" for what came back by itself.
import { lookOften } from '../look-often.ts'
import type { Means } from '../means.ts'
import { fromNow } from '../store/from-now.ts'
import { checkToolServer } from './company-tool-server.ts'
import { type ConnectionRow, type Look, lookAgain, saveCheck } from './connection.ts'
import { checkFal } from './fal-connection.ts'
import { checkGmail } from './gmail-connection.ts'
import { checkLinear } from './linear-connection.ts'
import { checkDatabase } from './postgres-connections.ts'
import { checkPosthog } from './posthog-connection.ts'
import type { Check } from './records.ts'
import { checkZernio } from './zernio-connection.ts'

const LOOKS: Record<ConnectionRow['kind'], Look> = {
  'company-mcp': checkToolServer,
  postgres: checkDatabase,
  linear: checkLinear,
  gmail: checkGmail,
  zernio: checkZernio,
  fal: checkFal,
  posthog: checkPosthog,
}

const MINUTE_MS = 60 * 1000
const HOUR_MS = 60 * MINUTE_MS

export const keepConnectionsChecked = (services: Means) =>
  lookOften({ everySeconds: 60, name: 'connections' }, isStopped => checkConnections(services, isStopped))

export async function checkConnections(services: Means, isStopped = () => false) {
  const { store } = services
  // Networks sign accounts out without a word: who wants to publish must know it before.
  const due = store.all<ConnectionRow>(
    `SELECT * FROM connections WHERE (last_check ->> '$.error' IS NOT NULL AND last_check ->> '$.refused' IS NULL)
       OR (kind = 'zernio' AND last_check ->> '$.at' < ?)`,
    fromNow(store, -HOUR_MS),
  )
  for (const row of due) {
    if (isStopped()) return
    const { at, error, refused } = JSON.parse(row.last_check) as Check
    const now = store.now().getTime()
    if (error && now < nextTry(row.id, Date.parse(at))) continue
    triedAt.set(row.id, now)
    const check = await lookAgain(services, row, LOOKS[row.kind])
    if (!check.error) triedAt.delete(row.id)
    // A failure that goes on is no news, and lasts since it began.
    if (!check.error || check.error !== error || check.refused !== refused) saveCheck(services, row, check)
  }
}

/** By connection; who restarts the server wants to know it now. */
const triedAt = new Map<string, number>()

/** The longer a system is away, the longer it may stay unnoticed that it is back. */
function nextTry(id: string, since: number): number {
  const last = triedAt.get(id) ?? since
  return last + Math.min(HOUR_MS, last - since - MINUTE_MS)
}
