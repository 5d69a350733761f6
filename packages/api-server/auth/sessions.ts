// Session tokens are "<session id>.<secret>"; only a hash of the secret is kept.
import { createHash, createHmac, randomBytes, randomUUID, timingSafeEqual } from 'node:crypto'
import { DAY_MS } from '@quorvane/operating-contracts'
import { fromNow } from '../store/from-now.ts'
import type { Store } from '../store/store.ts'
import { endsOfLiving, isAlive } from './lifetime.ts'

const LIFETIME = 60 * DAY_MS
/** A new token restarts the device runner and whatever it was doing, so it comes seldom. */
const ROTATE_AFTER = 7 * DAY_MS
/** How long the old token still works once the new one was used: calls under way may carry it. */
const GRACE = 60 * 1000

/** Lives and dies with the process, so no stored byte leads from an old token to the next. */
const PEPPER = randomBytes(32)

export interface Account {
  id: string
  email: string
  name: string
  timezone: string | null
  created_at: string
}

export interface Session {
  id: string
  account: Account
  expiresAt: string
}

interface SessionRow {
  id: string
  account_id: string
  secret_hash: string
  previous_hash: string | null
  previous_until: string | null
  rotated_at: string
  expires_at: string
  /** Of the application's session, while it works for whoever is signed in there: this one is renewed with that. */
  browser_id: string | null
}

const hash = (secret: string) => createHash('sha256').update(secret).digest('hex')
const same = (a: string, b: string) => timingSafeEqual(Buffer.from(a), Buffer.from(b))

/** A machine that starts two systems may set its clock back by hours; that must not sign anyone out. */
const isOpen = (store: Store, { expires_at }: SessionRow) => isAlive(store, expires_at, LIFETIME, DAY_MS)

const sessionOf = (store: Store, { id, account_id, expires_at }: SessionRow): Session => ({
  id,
  account: store.get<Account>('SELECT * FROM accounts WHERE id = ?', account_id)!,
  expiresAt: expires_at,
})

/** `browser`: the session in whose name this one is opened; it ends with that. */
export function openSession(store: Store, account: Account, browser?: Session) {
  const id = randomUUID()
  const secret = randomBytes(32).toString('base64url')
  const now = store.now().toISOString()
  const expiresAt = browser?.expiresAt ?? fromNow(store, LIFETIME)
  store.write(() => {
    store.run(
      'DELETE FROM sessions WHERE expires_at NOT BETWEEN ? AND ?',
      ...endsOfLiving(store, LIFETIME, DAY_MS),
    )
    store.insert('sessions', {
      id,
      account_id: account.id,
      secret_hash: hash(secret),
      rotated_at: now,
      created_at: now,
      expires_at: expiresAt,
      browser_id: browser?.id,
    })
  })
  const session: Session = { id, account, expiresAt }
  return { token: `${id}.${secret}`, session }
}

export function findSession(store: Store, token: string | null): Session | null {
  const [id, secret] = token?.split('.') ?? []
  if (!id || !secret) return null
  const row = store.get<SessionRow>('SELECT * FROM sessions WHERE id = ?', id)
  if (!row || !isOpen(store, row)) return null
  const secretHash = hash(secret)
  if (same(secretHash, row.secret_hash)) {
    // The first use of a new token proves that the client holds it; the old one can go.
    if (row.previous_hash && !row.previous_until)
      store.write(() =>
        store.run('UPDATE sessions SET previous_until = ? WHERE id = ?', fromNow(store, GRACE), row.id),
      )
  } else {
    const previousCounts = !row.previous_until || isAlive(store, row.previous_until, GRACE, GRACE)
    if (!row.previous_hash || !previousCounts || !same(secretHash, row.previous_hash)) return null
  }
  return sessionOf(store, row)
}

/**
 * The next token when the current one has served its time, else none. Asking with the old token gives the same
 * next one again, so answers that got lost or overtook each other do no harm. A device that is always at work may stay
 * with the old one: asking keeps the session open all the same.
 */
export function rotateToken(store: Store, token: string): string | null {
  const [id, secret] = token.split('.') as [string, string]
  const row = store.get<SessionRow>('SELECT * FROM sessions WHERE id = ?', id)!
  if (row.browser_id) return null
  const next = createHmac('sha256', PEPPER).update(secret).digest('base64url')
  const isDue = store.now().getTime() - Date.parse(row.rotated_at) >= ROTATE_AFTER
  if (!same(hash(secret), row.secret_hash)) {
    if (same(hash(next), row.secret_hash) && (row.previous_until || !isDue)) return `${id}.${next}`
    if (row.previous_until) return null
  } else if (!isDue) return null
  const expiresAt = fromNow(store, LIFETIME)
  store.write(() => {
    store.run(
      `UPDATE sessions SET secret_hash = ?, previous_hash = ?, previous_until = NULL, rotated_at = ?, expires_at = ?
       WHERE id = ?`,
      hash(next),
      hash(secret),
      store.now().toISOString(),
      expiresAt,
      id,
    )
    store.run('UPDATE sessions SET expires_at = ? WHERE browser_id = ?', expiresAt, id)
  })
  return `${id}.${next}`
}

/** The session that is open in the name of another, and that other one. */
export function findLentSession(store: Store): { lent: Session; browser: Session } | null {
  const row = store.get<SessionRow>('SELECT * FROM sessions WHERE browser_id IS NOT NULL')
  if (!row || !isOpen(store, row)) return null
  const lent = sessionOf(store, row)
  return { lent, browser: { ...lent, id: row.browser_id! } }
}

export const closeSession = (store: Store, session: Session) =>
  store.write(() => store.run('DELETE FROM sessions WHERE id = ?', session.id))

export function accountFor(store: Store, email: string): Account {
  const known = store.get<Account>('SELECT * FROM accounts WHERE email = ?', email)
  if (known) return known
  const account = { id: randomUUID(), email, name: '', timezone: null, created_at: store.now().toISOString() }
  store.write(() => store.insert('accounts', account))
  return account
}

/** `besides`: the address of an account that nobody signs in to. */
export const isFirstAccount = (store: Store, { id }: Account, besides: string) =>
  store.get<Account>('SELECT id FROM accounts WHERE email <> ? ORDER BY created_at, rowid LIMIT 1', besides)
    ?.id === id
