// Linear's own interface, only ever read.
import { z } from 'zod'
import { Refusal } from '../../refusal.ts'

export const LINEAR_ADDRESS = 'https://api.linear.app/graphql'

export interface LinearAccess {
  address: string
  key: string
}

const answer = z.object({
  data: z.unknown().optional(),
  errors: z
    .array(
      z.object({
        message: z.string(),
        extensions: z
          .object({ type: z.string().optional(), userPresentableMessage: z.string().optional() })
          .optional(),
      }),
    )
    .optional(),
})

const ANSWER_MS = 20_000
const NOT_REACHED = 'Linear could not be reached. Check your connection and try again.'
const NOT_READ = 'Linear answered something that Quorvane can’t read. Try again later.'
const NOT_ACCEPTED = 'Linear does not accept this API key.'

/** Every failure is a sentence for the founder; none of them holds the key. */
export async function askLinear<Schema extends z.ZodType>(
  { address, key }: LinearAccess,
  query: string,
  variables: Record<string, unknown>,
  schema: Schema,
): Promise<z.output<Schema>> {
  const response = await fetch(address, {
    method: 'POST',
    headers: { authorization: key, 'content-type': 'application/json' },
    body: JSON.stringify({ query, variables }),
    // The key is for this address alone.
    redirect: 'error',
    signal: AbortSignal.timeout(ANSWER_MS),
  }).catch(() => {
    throw new Refusal('BAD_REQUEST', NOT_REACHED)
  })
  const { status } = response
  const { data: read } = answer.safeParse(await response.json().catch(() => null))
  const error = read?.errors?.[0]
  if (status === 401 || error?.extensions?.type === 'authentication error')
    throw new Refusal('PRECONDITION_FAILED', NOT_ACCEPTED)
  if (status === 429 || error?.extensions?.type === 'ratelimited')
    throw new Refusal('TOO_MANY_REQUESTS', 'Linear was asked too often. Try again in a few minutes.')
  if (error)
    throw new Refusal(
      'BAD_REQUEST',
      `Linear refused: ${error.extensions?.userPresentableMessage ?? error.message}`,
    )
  const result = schema.safeParse(read?.data)
  if (!response.ok || !result.success) throw new Refusal('BAD_REQUEST', NOT_READ)
  return result.data
}
