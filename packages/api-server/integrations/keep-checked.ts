// Looks at each connection now and then, within a minute where a use found it otherwise than noted, and again and again
// while it fails: nobody should have to press "Check" for what came back by itself.
import { lookOften } from '../look-often.ts'
import type { Means } from '../means.ts'
import { checkGmail } from './check-gmail.ts'
import { isAlike, type Look, lookAgain, saveCheck } from './checks.ts'
import { checkToolServer } from './company-tool-server.ts'
import { type ConnectionRow, checkOf } from './connection.ts'
import { checkFal } from './fal-connection.ts'
import { checkLinear } from './linear-connection.ts'
import { doubted } from './notice.ts'
import { checkDatabase } from './postgres-connections.ts'
import { checkPosthog } from './posthog-connection.ts'
import type { Check } from './records.ts'
import { checkZernio } from './zernio-connection.ts'

interface Care {
  look: Look
  /** Also where the key is refused: too many tries lock an account. */
  everyHours: number
}

const CARE: Record<ConnectionRow['kind'], Care> = {
  // What it offers changes with its program.
  'company-mcp': { look: checkToolServer, everyHours: 1 },
  // Networks sign accounts out without a word.
  zernio: { look: checkZernio, everyHours: 1 },
  gmail: { look: checkGmail, everyHours: 24 },
  postgres: { look: checkDatabase, everyHours: 24 },
  linear: { look: checkLinear, everyHours: 24 },
  fal: { look: checkFal, everyHours: 24 },
  posthog: { look: checkPosthog, everyHours: 24 },
}

const MINUTE_MS = 60 * 1000
const HOUR_MS = 60 * MINUTE_MS
/** A train in a tunnel, or a laptop that wakes up before its network, is no news. */
const LASTS_MS = 15 * MINUTE_MS
/** After a longer pause this computer slept, and whatever failed before it counts no more. */
const PAUSE_MS = 10 * MINUTE_MS

export const keepConnectionsChecked = (services: Means) =>
  lookOften({ everySeconds: 60, name: 'connections' }, isStopped => checkConnections(services, isStopped))

export async function checkConnections(services: Means, isStopped = () => false) {
  const { store } = services
  for (const row of store.all<ConnectionRow>('SELECT * FROM connections ORDER BY rowid')) {
    if (isStopped()) return
    const isPlanned = store.now().getTime() >= nextLook(row)
    if (!isPlanned && !doubted.has(row.id)) continue
    const check = await lookAgain(services, row, CARE[row.kind].look).catch(cause => {
      // Our own fault with one must not keep the others from being looked at.
      if (!isStopped()) console.error('[connections]', cause)
    })
    if (!check) continue
    if (check.error) {
      keepFailure(services, row, check)
      continue
    }
    failing.delete(row.id)
    const isNews = !isAlike(check, checkOf(row))
    // A tool server that is being updated may list but a part of its tools.
    if (isNews) doubted.add(row.id)
    else doubted.delete(row.id)
    if (isNews || isPlanned) saveCheck(services, row, check, isNews)
  }
}

/** By connection; who restarts the server wants to know at once whether it still fails. */
const failing = new Map<string, { since: number; last: number }>()

function nextLook({ id, kind, ...row }: ConnectionRow): number {
  const { at, error, refused } = checkOf(row)
  const since = Date.parse(at)
  const last = failing.get(id)?.last ?? since
  if (!error || refused) return last + CARE[kind].everyHours * HOUR_MS
  // The longer a system is away, the longer it may stay unnoticed that it is back.
  return last + Math.min(5 * MINUTE_MS, (last - since) / 20)
}

function keepFailure(services: Means, row: ConnectionRow, check: Check) {
  const known = checkOf(row)
  const now = Date.parse(check.at)
  const before = failing.get(row.id)
  const began = before && now - before.last < PAUSE_MS ? before.since : now
  // One that goes on is no news, and lasts since it began.
  const since = known.error ? Date.parse(known.at) : began
  failing.set(row.id, { since, last: now })
  // Services refuse a good key for once: it counts when a use or the look before found the same.
  const isSure = check.refused ? doubted.has(row.id) : now - since >= LASTS_MS
  if (!known.error && !isSure) return void doubted.add(row.id)
  doubted.delete(row.id)
  // Who can't be reached says nothing of the key that it refused.
  if (check.error !== known.error && !known.refused)
    saveCheck(services, row, { ...check, at: new Date(since).toISOString() })
}
