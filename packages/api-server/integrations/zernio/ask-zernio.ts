// The publishing service behind the company's social accounts. Only this folder knows its words: everyone else gets
// our own records, and of a change either what came of it, a reason, or the honest answer that nobody knows.
import { setTimeout as pause } from 'node:timers/promises'
import { z } from 'zod'
import { KeyRefused, Refusal } from '../../refusal.ts'
import { fetchThroughDoor, NoAnswer, type Notice, noAnswerFrom } from '../outside/ask.ts'
import { plainText } from '../plain-text.ts'

export const ZERNIO_ADDRESS = 'https://zernio.com/api'

export interface ZernioAccess {
  address: string
  key: string
  notice?: Notice
}

/** What came of a change: "unconfirmed" may have happened. */
export type Sent<Answer = object> =
  ({ state: 'done' } & Answer) | { state: 'refused'; reason: string } | { state: 'unconfirmed' }

type Sdk = typeof import('@zernio/node')

interface Attempt {
  fetch: ReturnType<typeof fetchThroughDoor>
}
type Call<Data> = (
  zernio: InstanceType<Sdk['Zernio']>,
  attempt: Attempt,
) => Promise<{ data?: Data | undefined }>

const READ_MS = 30_000
/** Networks take their time over videos and ads. */
const CHANGE_MS = 4 * 60_000
const ATTEMPTS = 3
/** Waiting longer than this for a turn is no longer an answer to somebody who looks at the screen. */
const LONGEST_WAIT_MS = 10_000

/** The form in which the service says no: any of these may be missing. */
const refusal = z.union(['error', 'code', 'type'].map(field => z.object({ [field]: z.string().min(1) })))

const attemptWithin = ({ key, notice }: ZernioAccess, ms: number): Attempt => ({
  fetch: fetchThroughDoor({ key, notice, refusal, ms }),
})

/**
 * Reads, again where the service was only busy. Every failure is a sentence for the founder, without the key. `tell`
 * throws where the answer lacks what it must have.
 */
export async function readZernio<Data, Answer>(
  access: ZernioAccess,
  call: Call<Data>,
  tell: (data: Data) => Answer,
): Promise<Answer> {
  const client = await open(access)
  for (let attempt = 1; ; attempt++) {
    let data: Data
    try {
      data = (await call(client, attemptWithin(access, READ_MS))).data as Data
    } catch (cause) {
      const wait = attempt < ATTEMPTS ? waitAfter(cause, attempt) : null
      if (wait === null) throw refusalOf(cause)
      await pause(wait)
      continue
    }
    try {
      return tell(data)
    } catch {
      throw noAnswerFrom('Zernio', new NoAnswer('unreadable'))
    }
  }
}

/**
 * Changes something outside. `isKeyed` says that the service knows a repeated request by its key: only then is a lost
 * answer asked for again, and never after a 5xx, which frees the key also where the network took the change.
 * `done` is the documented form of an answer that proves the change.
 */
export async function changeZernio<Data, Answer extends object>(
  access: ZernioAccess,
  { isKeyed, ms = CHANGE_MS }: { isKeyed: boolean; ms?: number },
  call: Call<Data>,
  done: z.ZodType<Answer>,
): Promise<Sent<Answer>> {
  const client = await open(access)
  let isLost = false
  for (let attempt = 1; ; attempt++) {
    try {
      const { data } = await call(client, attemptWithin(access, ms))
      return { state: 'done', ...done.parse(data) }
    } catch (cause) {
      // After a lost answer a no is one to the next try alone.
      const isNo: boolean = isRefusal(cause) && !isLost
      isLost ||= !isNo
      const mayRepeat = isKeyed && !isTrouble(cause) && attempt < ATTEMPTS
      const wait = mayRepeat ? waitAfter(cause, attempt, isLost) : null
      if (wait !== null) await pause(wait)
      else if (isNo) return { state: 'refused', reason: refusalOf(cause).message }
      else return { state: 'unconfirmed' }
    }
  }
}

/** Loaded with the first question, so that no start waits for it. */
let sdk: Sdk

async function open({ address, key }: ZernioAccess) {
  sdk = await import('@zernio/node')
  return new sdk.Zernio({ apiKey: key, baseURL: address })
}

/** Certainly without effect: it said no, or was never reached. */
const isRefusal = (cause: unknown) =>
  cause instanceof sdk.ZernioApiError ||
  (cause instanceof NoAnswer && ['unsent', 'denied'].includes(cause.why))

/** Also where only its status arrived. */
const isTrouble = (cause: unknown) => cause instanceof NoAnswer && (cause.status ?? 0) >= 500

const isConflict = (cause: unknown) => cause instanceof sdk.ZernioApiError && cause.statusCode === 409

/** How long to wait before the same request may succeed; null when it won't. */
function waitAfter(cause: unknown, attempt: number, isLost = false): number | null {
  const soon = 300 * 2 ** attempt
  if (cause instanceof NoAnswer && !isLost) {
    // Somebody who looks at the screen has waited long enough; a change is asked for until it is known.
    const isWorthIt = cause.why === 'lost' || (cause.why === 'trouble' && cause.status !== 500)
    return isWorthIt ? soon : null
  }
  if (!(cause instanceof sdk.ZernioApiError)) return soon
  if (cause instanceof sdk.RateLimitError) {
    // A network's own limit lasts for hours.
    if (cause.details?.quotaExhausted) return null
    const wait = cause.resetAt ? Math.max(soon, cause.resetAt.getTime() - Date.now()) : soon
    return wait <= LONGEST_WAIT_MS ? wait : null
  }
  return isLost && isConflict(cause) ? soon : null
}

const SENTENCES: Record<string, string> = {
  ACCOUNT_DISCONNECTED:
    'This account is no longer connected at its network. Connect it again in the settings.',
  ACCOUNT_NOT_ENABLED_FOR_POSTING: 'This account is not switched on for posting at Zernio.',
  ADS_ADDON_REQUIRED: 'Your Zernio plan has no ads. Add them on Zernio’s billing page.',
  X_INBOX_NOT_ENABLED: 'The inbox of X is switched off at Zernio.',
  DM_NOT_ALLOWED: 'This person takes no messages from your account.',
  PARTICIPANT_NOT_FOUND: 'Nobody has this name on the network.',
}

/** A no in the service's own words; what its status means depends on what was asked. */
export class ZernioRefusal extends Refusal {
  constructor(
    readonly status: number,
    said: string,
  ) {
    super(status === 404 ? 'NOT_FOUND' : 'BAD_REQUEST', `Zernio refused: ${said}`)
  }
}

function refusalOf(cause: unknown): Refusal {
  if (cause instanceof NoAnswer) return noAnswerFrom('Zernio', cause)
  if (!(cause instanceof sdk.ZernioApiError)) throw cause
  const { statusCode, code } = cause
  const known = SENTENCES[code ?? '']
  if (known) return new Refusal('PRECONDITION_FAILED', known)
  if (statusCode === 401) return new KeyRefused('PRECONDITION_FAILED', 'Zernio does not accept this API key.')
  if (cause instanceof sdk.RateLimitError && !cause.details?.quotaExhausted)
    return new Refusal('TOO_MANY_REQUESTS', 'Zernio was asked too often. Try again in a minute.')
  return new ZernioRefusal(statusCode, plainText(cause.message, 500))
}
