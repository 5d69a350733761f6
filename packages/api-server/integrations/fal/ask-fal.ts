// fal's own interface. Nothing here sends a request twice: a submission that went out may already be paid for.
import { z } from 'zod'
import { KeyRefused, Refusal } from '../../refusal.ts'
import { askOutside, type Notice, noAnswerFrom, type Outcome } from '../outside/ask.ts'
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
  notice?: Notice
}

const refusal = z
  .object({
    detail: z.union([z.string().min(1), z.array(z.object({ msg: z.string() })).min(1)]),
    error_type: z.string().nullish(),
  })
  .transform(({ detail, error_type }) => ({
    reason: plainText(typeof detail === 'string' ? detail : detail[0]!.msg, 500),
    /** Set where a job itself failed, not the server that tells of it. */
    errorType: error_type ?? null,
  }))
export type FalRefusal = z.output<typeof refusal>

export const askFal = <Answer>(
  { key, notice }: FalAccess,
  address: string,
  answer: z.ZodType<Answer>,
  { headers, ...asked }: { body?: unknown; headers?: Record<string, string>; ms?: number } = {},
): Promise<Outcome<Answer, FalRefusal>> =>
  askOutside({
    ...asked,
    address,
    key,
    notice,
    headers: { authorization: `Key ${key}`, ...headers },
    answer,
    refusal,
  })

export function refusedByFal({ status, no }: { status: number; no: FalRefusal }): Refusal {
  if (status === 401) return new KeyRefused('PRECONDITION_FAILED', 'fal does not accept this key.')
  if (status === 429)
    return new Refusal('TOO_MANY_REQUESTS', 'fal was asked too often. Try again in a few minutes.')
  return new Refusal('BAD_REQUEST', `fal refused: ${no.reason}`)
}

/** For what may be repeated: whatever goes wrong is a sentence for the founder. */
export async function readFal<Answer>(...asked: Parameters<typeof askFal<Answer>>): Promise<Answer> {
  const outcome = await askFal(...asked)
  if (outcome.kind === 'answered') return outcome.answer
  throw outcome.kind === 'refused' ? refusedByFal(outcome) : noAnswerFrom('fal', outcome)
}
