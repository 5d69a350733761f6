// One sign-in code an address: six digits, ten minutes, one use, five tries. The slow hash keeps a code secret
// for its whole life even from someone who reads the database.
import { randomBytes, randomInt, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'
import type { Store } from '../store/store.ts'
import { endsOfLiving, isAlive } from './lifetime.ts'

const MINUTE = 60 * 1000
const LIFETIME = 10 * MINUTE
/** Clocks are corrected by seconds. */
const SLACK = MINUTE
const TRIES = 5
const SENT_A_WINDOW = 5
const WINDOW = 15 * MINUTE

const slowHash = promisify(scrypt) as (code: string, salt: string, length: number) => Promise<Buffer>

interface CodeRow {
  email: string
  salt: string
  code_hash: string | null
  expires_at: string
  tries: number
  sent: number
  first_sent_at: string
}

const codeOf = (store: Store, email: string) =>
  store.get<CodeRow>('SELECT * FROM sign_in_codes WHERE email = ?', email)

/** A new code, which ends the earlier one; none when the address has asked too often. */
export async function issueCode(store: Store, email: string): Promise<string | null> {
  const code = randomInt(1_000_000).toString().padStart(6, '0')
  const salt = randomBytes(16).toString('hex')
  const codeHash = (await slowHash(code, salt, 32)).toString('hex')
  return store.write(() => {
    const now = store.now()
    const [from, to] = [-WINDOW, WINDOW].map(ms => new Date(now.getTime() + ms).toISOString()) as [
      string,
      string,
    ]
    // Anyone may ask for a code to any address; those who never come back leave nothing behind. A window may begin in
    // the future, when the clock ran ahead: it must not block the address until then.
    store.run(
      'DELETE FROM sign_in_codes WHERE expires_at NOT BETWEEN ? AND ? AND first_sent_at NOT BETWEEN ? AND ?',
      ...endsOfLiving(store, LIFETIME, SLACK),
      from,
      to,
    )
    const earlier = codeOf(store, email)
    const sameWindow = !!earlier && from < earlier.first_sent_at && earlier.first_sent_at < to
    if (sameWindow && earlier.sent >= SENT_A_WINDOW) return null
    store.run('DELETE FROM sign_in_codes WHERE email = ?', email)
    store.insert('sign_in_codes', {
      email,
      salt,
      code_hash: codeHash,
      expires_at: new Date(now.getTime() + LIFETIME).toISOString(),
      tries: 0,
      sent: sameWindow ? earlier.sent + 1 : 1,
      first_sent_at: sameWindow ? earlier.first_sent_at : now.toISOString(),
    })
    return code
  })
}

export async function useCode(
  store: Store,
  email: string,
  code: string,
): Promise<'right' | 'wrong' | 'too many tries'> {
  // The try is counted before the comparison, so guesses sent at once can't slip past the limit.
  const row = store.write(() => {
    store.run('UPDATE sign_in_codes SET tries = tries + 1 WHERE email = ?', email)
    return codeOf(store, email)
  })
  if (!row?.code_hash || !isAlive(store, row.expires_at, LIFETIME, SLACK)) return 'wrong'
  if (row.tries > TRIES) return 'too many tries'
  const hash = await slowHash(code, row.salt, 32)
  if (!timingSafeEqual(hash, Buffer.from(row.code_hash, 'hex'))) return 'wrong'
  const used = store.write(() =>
    store.run(
      'UPDATE sign_in_codes SET code_hash = NULL WHERE email = ? AND code_hash = ?',
      email,
      row.code_hash,
    ),
  )
  return used ? 'right' : 'wrong'
}
