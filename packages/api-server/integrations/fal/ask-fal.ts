// fal's own interface. Nothing here sends a request twice: a submission that went out may already be paid for.
import { z } from 'zod'
import { Refusal } from '../../refusal.ts'
import { plainText } from '../plain-text.ts'

/** Its three hosts. */
export interface FalAddresses {
  queue: string
  rest: string
  api: string
}

/** With a model whose price is always known. */
export interface FalSettings extends FalAddresses {
  priced: string
  /** How often the state of a job is asked for. */
  askSeconds: number
}

export const FAL: FalSettings = {
  queue: 'https://queue.fal.run',
  rest: 'https://rest.fal.ai',
  api: 'https://api.fal.ai/v1',
  priced: 'bytedance/seedance-2.0/fast/text-to-video',
  askSeconds: 7,
}

export interface FalAccess {
  addresses: FalAddresses
  key: string
}

const ANSWER_MS = 30_000
export const NOT_REACHED = 'fal could not be reached. Check your connection and try again.'

const refusal = z.object({
  detail: z
    .union([z.string(), z.array(z.object({ msg: z.string() })).min(1)])
    .optional()
    .catch(undefined),
  error_type: z.string().optional().catch(undefined),
})

export interface FalAnswer {
  status: number
  body: unknown
  /** Why it was refused, in fal's words. */
  reason: string | null
  /** Set where a job itself failed, not the server that tells of it. */
  errorType: string | null
}

/** Throws as `fetch` does when no answer comes. */
export async function askFal(
  { key }: FalAccess,
  address: string,
  options: { method?: string; body?: unknown; headers?: Record<string, string>; signal?: AbortSignal } = {},
): Promise<FalAnswer> {
  const response = await fetch(address, {
    method: options.method ?? 'GET',
    headers: {
      authorization: `Key ${key}`,
      ...(options.body !== undefined && { 'content-type': 'application/json' }),
      ...options.headers,
    },
    body: options.body === undefined ? undefined : JSON.stringify(options.body),
    // The key is for this address alone.
    redirect: 'error',
    signal: options.signal ?? AbortSignal.timeout(ANSWER_MS),
  })
  // Some failures name the key that was refused.
  const body = await response
    .text()
    .then(text => JSON.parse(text.replaceAll(key, '…')))
    .catch(() => null)
  const { data } = refusal.safeParse(body)
  const detail = typeof data?.detail === 'string' ? data.detail : data?.detail?.[0]?.msg
  return {
    status: response.status,
    body,
    reason: response.ok || !detail ? null : plainText(detail, 500),
    errorType: response.headers.get('x-fal-error-type') ?? data?.error_type ?? null,
  }
}

/** A "no" that certainly had no effect; anything else may have had one. */
export function requireAccepted({ status, reason }: FalAnswer) {
  if (status < 400 || status >= 500) return
  if (status === 401) throw new Refusal('PRECONDITION_FAILED', 'fal does not accept this key.')
  if (status === 429)
    throw new Refusal('TOO_MANY_REQUESTS', 'fal was asked too often. Try again in a few minutes.')
  throw new Refusal(
    'BAD_REQUEST',
    reason ? `fal refused: ${reason}` : `fal refused this request (${status}).`,
  )
}

/** For reads, which may be repeated: whatever goes wrong is a sentence for the founder. */
export async function readFal(access: FalAccess, address: string): Promise<FalAnswer> {
  const answer = await askFal(access, address).catch(() => {
    throw new Refusal('BAD_REQUEST', NOT_REACHED)
  })
  requireAccepted(answer)
  if (answer.status >= 500) throw new Refusal('BAD_REQUEST', 'fal has a problem of its own. Try again later.')
  return answer
}
