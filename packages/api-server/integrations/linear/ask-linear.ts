// Linear's own interface, only ever read.
import { z } from 'zod'
import { KeyRefused, Refusal } from '../../refusal.ts'
import { askOutside, type Notice, noAnswerFrom } from '../outside/ask.ts'
import { plainText } from '../plain-text.ts'

export const LINEAR_ADDRESS = 'https://api.linear.app/graphql'

export interface LinearAccess {
  address: string
  key: string
  notice?: Notice
}

/** GraphQL tells its refusals in this form, whatever the status. */
const refusal = z
  .object({
    errors: z
      .array(
        z.object({
          message: z.string(),
          extensions: z
            .object({ type: z.string().optional(), userPresentableMessage: z.string().optional() })
            .optional(),
        }),
      )
      .min(1),
  })
  .transform(({ errors: [error] }) => ({
    type: error!.extensions?.type,
    reason: plainText(error!.extensions?.userPresentableMessage ?? error!.message, 500),
  }))

const ANSWER_MS = 20_000

/** Every failure is a sentence for the founder; none of them holds the key. */
export async function askLinear<Answer>(
  { address, key, notice }: LinearAccess,
  query: string,
  variables: Record<string, unknown>,
  schema: z.ZodType<Answer>,
): Promise<Answer> {
  const found = z.object({ data: schema }).transform(({ data }) => ({ data: data as Answer }))
  const outcome = await askOutside({
    address,
    key,
    notice,
    headers: { authorization: key },
    body: { query, variables },
    answer: z.union([refusal, found]),
    refusal,
    ms: ANSWER_MS,
  })
  if (outcome.kind === 'unknown') throw noAnswerFrom('Linear', outcome)
  const told = outcome.kind === 'refused' ? outcome.no : outcome.answer
  if ('data' in told) return told.data
  const { type, reason } = told
  if (type === 'authentication error')
    throw new KeyRefused('PRECONDITION_FAILED', 'Linear does not accept this API key.')
  if (type === 'ratelimited')
    throw new Refusal('TOO_MANY_REQUESTS', 'Linear was asked too often. Try again in a few minutes.')
  throw new Refusal('BAD_REQUEST', `Linear refused: ${reason}`)
}
