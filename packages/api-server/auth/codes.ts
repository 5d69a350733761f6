// Sign-in codes: six digits, ten minutes, one use, five tries. A code belongs to who asked for it, so that no other
// program of this machine can use it up, and nobody is kept out because others ask for the same address.
import { createHmac, randomInt, timingSafeEqual } from 'node:crypto'
import { DAY_MS } from '@quorvane/operating-contracts'
import { fromNow } from '../store/from-now.ts'
import type { Store } from '../store/store.ts'
import { endsOfLiving, isAlive } from './lifetime.ts'

const MINUTE = 60 * 1000
const LIFETIME = 10 * MINUTE
/** Clocks are corrected by seconds. */
const SLACK = MINUTE
const TRIES = 5
const WINDOW = 15 * MINUTE
/** Codes that one asker gets for one address in a window. */
const SENT_TO_ONE = 5
/**
 * Codes that all strangers together get in a day, whatever the address. Each brings five guesses: whoever guesses all day
 * long gets in once in two thousand days.
 */
const SENT_TO_STRANGERS = 100

interface CodeRow {
  email: string
  asker: string
  code_hash: string | null
  expires_at: string
  tries: number
  sent: number
  first_sent_at: string
}

/** All programs that come without a door. */
export const ANYONE = 'anyone'

export interface Asker {
  id: string
  /** The founder's own application, which can read the server's data folder, or a browser that they sent here. */
  isOwn: boolean
}

/** Why there is no code: one asker had too many, or all strangers together. */
type Limit = 'one' | 'strangers'

export function signInCodes(store: Store, key: string) {
  /** The key lies outside the records: they alone don't tell a code. */
  const hashOf = (email: string, asker: string, code: string) =>
    createHmac('sha256', key).update(`sign-in ${email} ${asker} ${code}`).digest('hex')

  const rowOf = (email: string, asker: string) =>
    store.get<CodeRow>('SELECT * FROM sign_in_codes WHERE email = ? AND asker = ?', email, asker)

  const hasSignedIn = (email: string, asker: string) =>
    asker !== ANYONE && !!store.get('SELECT 1 FROM known_askers WHERE email = ? AND asker = ?', email, asker)

  /** The limits of the window that the row belongs to; a window that begins in the future belongs to no clock. */
  function window() {
    const now = store.now().getTime()
    return [now - WINDOW, now + WINDOW].map(ms => new Date(ms).toISOString()) as [string, string]
  }

  function sentToStrangers() {
    const now = store.now().getTime()
    const day = [now - DAY_MS, now + DAY_MS].map(ms => new Date(ms).toISOString())
    store.write(() => store.run('DELETE FROM codes_to_strangers WHERE sent_at NOT BETWEEN ? AND ?', ...day))
    return store.get<{ sent: number }>('SELECT count(*) AS sent FROM codes_to_strangers')!.sent
  }

  return {
    /** A new code, which ends the asker's earlier one. */
    issue(email: string, { id: asker, isOwn }: Asker): { code: string } | { limit: Limit } {
      const [from, to] = window()
      const earlier = rowOf(email, asker)
      const sameWindow = !!earlier && from < earlier.first_sent_at && earlier.first_sent_at < to
      if (sameWindow && earlier.sent >= SENT_TO_ONE) return { limit: 'one' }
      const isStranger = !isOwn && !hasSignedIn(email, asker)
      if (isStranger && sentToStrangers() >= SENT_TO_STRANGERS) return { limit: 'strangers' }
      const code = randomInt(1_000_000).toString().padStart(6, '0')
      store.write(() => {
        // Anyone may ask for a code to any address; those who never come back leave nothing behind.
        store.run(
          'DELETE FROM sign_in_codes WHERE expires_at NOT BETWEEN ? AND ? AND first_sent_at NOT BETWEEN ? AND ?',
          ...endsOfLiving(store, LIFETIME, SLACK),
          from,
          to,
        )
        store.run('DELETE FROM sign_in_codes WHERE email = ? AND asker = ?', email, asker)
        store.insert('sign_in_codes', {
          email,
          asker,
          code_hash: hashOf(email, asker, code),
          expires_at: fromNow(store, LIFETIME),
          tries: 0,
          sent: sameWindow ? earlier.sent + 1 : 1,
          first_sent_at: sameWindow ? earlier.first_sent_at : store.now().toISOString(),
        })
        if (isStranger)
          store.insert('codes_to_strangers', { email, asker, sent_at: store.now().toISOString() })
      })
      return { code }
    },

    use(email: string, { id: asker }: Asker, code: string): 'right' | 'wrong' | 'too many tries' {
      const row = rowOf(email, asker)
      if (!row?.code_hash || !isAlive(store, row.expires_at, LIFETIME, SLACK)) return 'wrong'
      if (row.tries >= TRIES) return 'too many tries'
      const isRight = timingSafeEqual(Buffer.from(hashOf(email, asker, code)), Buffer.from(row.code_hash))
      store.write(() => {
        if (!isRight) {
          store.run('UPDATE sign_in_codes SET tries = tries + 1 WHERE email = ? AND asker = ?', email, asker)
          return
        }
        store.run('UPDATE sign_in_codes SET code_hash = NULL WHERE email = ? AND asker = ?', email, asker)
        store.run('INSERT OR IGNORE INTO known_askers (email, asker) VALUES (?, ?)', email, asker)
        store.run('DELETE FROM codes_to_strangers WHERE email = ? AND asker = ?', email, asker)
      })
      return isRight ? 'right' : 'wrong'
    },
  }
}
