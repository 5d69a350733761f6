// The one door for what outside services answer over HTTP. Its rules:
// - An answer counts only in the form that its service documents. One that is late, cut short, too long, or a proxy's
//   page is *unknown*: never "done", and never "failed".
// - "Refused" is only what the service itself words, with a status of 4xx. That, what never left this machine
//   ("unsent") and what wasn't let in ("denied") surely had no effect; anything else may have had one.
// - A key goes to its own address alone, and is taken out of whatever comes back.
// - Nothing is asked twice in here: only the caller knows what may be repeated.
// Lists are read by `readPages`, files are sent by `sendFile`.
import { OPERATING_LIMITS } from '@quorvane/operating-contracts'
import type { z } from 'zod'
import { KeyRefused, Refusal } from '../../refusal.ts'

export type Outcome<Answer, No> =
  | { kind: 'answered'; answer: Answer }
  | { kind: 'refused'; status: number; no: No }
  | ({ kind: 'unknown' } & Unknown<No>)

export interface Unknown<No = unknown> {
  why: /** No connection was made. */
    | 'unsent'
    /** A status of 401, in other words than the documented ones. */
    | 'denied'
    /** The connection broke off, or led elsewhere. */
    | 'lost'
    | 'late'
    | 'too long'
    /** It isn't in its documented form. */
    | 'unreadable'
    /** A status of 5xx. */
    | 'trouble'
  status: number | null
  /** What the service itself said of its trouble. */
  no: No | null
}

/** Told after each use of a connection: whether the system let it in and answered. */
export type Notice = (answered: boolean) => void

interface Limits<No> {
  /** What must not come back: a key or a token. */
  key: string | null
  /** The documented form of a refusal. */
  refusal: z.ZodType<No>
  ms?: number | undefined
  bytes?: number | undefined
  /** Of the connection whose key it is. */
  notice?: Notice | undefined
}

export interface Question<Answer, No> extends Limits<No> {
  address: string
  headers: Record<string, string>
  /** Sent as JSON. */
  body?: unknown
  /** The documented form of an answer. */
  answer: z.ZodType<Answer>
}

export async function askOutside<Answer, No>({
  address,
  headers,
  body,
  answer,
  ...limits
}: Question<Answer, No>): Promise<Outcome<Answer, No>> {
  const sent = body !== undefined && {
    method: 'POST',
    headers: { 'content-type': 'application/json', ...headers },
    body: JSON.stringify(body),
  }
  try {
    const received = await receive(limits, address, sent || { headers })
    if (received.no) return { kind: 'refused', status: received.status, no: received.no }
    const { data, success } = answer.safeParse(received.body)
    if (!success) throw new NoAnswer('unreadable', received.status)
    return { kind: 'answered', answer: data }
  } catch (cause) {
    if (!(cause instanceof NoAnswer)) throw cause
    const { why, status, no } = cause as NoAnswer<No>
    return { kind: 'unknown', why, status, no }
  }
}

/** The same door for a client library that asks by `fetch`: it gets whole, clean JSON, or this throws `NoAnswer`. */
export const fetchThroughDoor =
  <No>(limits: Limits<No>) =>
  async (request: Request): Promise<Response> => {
    const { status, headers, body } = await receive(limits, request)
    const own = new Headers(headers)
    for (const stale of ['content-encoding', 'content-length', 'transfer-encoding']) own.delete(stale)
    own.set('content-type', 'application/json')
    return new Response(JSON.stringify(body), { status, headers: own })
  }

export class NoAnswer<No = unknown> extends Error implements Unknown<No> {
  constructor(
    readonly why: Unknown['why'],
    readonly status: number | null = null,
    readonly no: No | null = null,
  ) {
    super(`No answer that says what happened: ${why}${status === null ? '' : ` (${status})`}.`)
  }
}

/** For reads, which may be repeated: a sentence for the founder. */
export function noAnswerFrom(service: string, { why }: Unknown): Refusal {
  if (why === 'denied') return new KeyRefused('PRECONDITION_FAILED', `${service} does not accept this key.`)
  if (why === 'trouble')
    return new Refusal('BAD_REQUEST', `${service} has trouble at the moment. Try again later.`)
  if (why === 'unreadable' || why === 'too long')
    return new Refusal(
      'BAD_REQUEST',
      `${service} answered something that Quorvane can’t read. Try again later.`,
    )
  return new Refusal('BAD_REQUEST', `${service} could not be reached. Check your connection and try again.`)
}

const ANSWER_MS = 30_000

/** Services refuse a key with any of these, and with some of them also what was asked. */
const MAY_BE_THE_KEY = [400, 401, 403]

async function receive<No>(limits: Limits<No>, request: string | Request, init?: RequestInit) {
  const { notice = () => {} } = limits
  try {
    const received = await read(limits, request, init)
    if (!received.no) notice(true)
    else if (MAY_BE_THE_KEY.includes(received.status)) notice(false)
    return received
  } catch (cause) {
    notice(false)
    throw cause
  }
}

async function read<No>(
  { key, refusal, ms = ANSWER_MS, bytes = OPERATING_LIMITS.resultBytes }: Limits<No>,
  request: string | Request,
  init?: RequestInit,
) {
  let response: Response | undefined
  let text: string | null
  try {
    response = await fetch(request, { ...init, redirect: 'error', signal: AbortSignal.timeout(ms) })
    text = await textWithin(response, bytes)
  } catch (cause) {
    throw new NoAnswer(whyOf(cause), response?.status)
  }
  const { status, headers } = response
  if (text === null) throw new NoAnswer('too long', status)
  const body = jsonOf(text, key)
  if (status < 400) {
    // No service here answers with anything but an object.
    if (typeof body !== 'object' || body === null) throw new NoAnswer('unreadable', status)
    return { status, headers, body, no: null }
  }
  const no = refusal.safeParse(body).data ?? null
  if (status >= 500) throw new NoAnswer('trouble', status, no)
  if (!no) throw new NoAnswer(status === 401 ? 'denied' : 'unreadable', status)
  return { status, headers, body, no }
}

/** By what failed, not by its code: a host is also "unreachable" to a read, after the request arrived. */
function isOfConnecting(cause: unknown): boolean {
  // One for each address of the host.
  if (cause instanceof AggregateError) return cause.errors.every(isOfConnecting)
  const { syscall } = (cause ?? {}) as NodeJS.ErrnoException
  return syscall === 'connect' || syscall === 'getaddrinfo'
}

function whyOf(cause: unknown): Unknown['why'] {
  const { name, cause: inner } = cause as { name?: string; cause?: unknown }
  if (isOfConnecting(inner)) return 'unsent'
  return name === 'TimeoutError' ? 'late' : 'lost'
}

/** Null when there is more. */
async function textWithin({ body }: Response, bytes: number): Promise<string | null> {
  const parts: Uint8Array[] = []
  let length = 0
  for await (const part of body ?? []) {
    length += part.length
    if (length > bytes) return null
    parts.push(part)
  }
  return Buffer.concat(parts).toString()
}

/** Undefined for anything else. */
function jsonOf(text: string, key: string | null): unknown {
  try {
    return parseWithoutKey(text, key)
  } catch {
    return undefined
  }
}

/** Some services repeat the key that they refuse. */
export const parseWithoutKey = (text: string, key: string | null): unknown =>
  JSON.parse(text, (_, value) => (typeof value === 'string' && key ? value.replaceAll(key, '…') : value))
