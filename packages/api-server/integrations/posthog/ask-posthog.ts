// PostHog's own interface, only ever read.
import { OPERATING_LIMITS, type ReadFailureReason } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { KeyRefused, Refusal } from '../../refusal.ts'
import { askOutside, type Notice, noAnswerFrom } from '../outside/ask.ts'

export interface PosthogAccess {
  /** Without a path. */
  host: string
  projectId: number
  key: string
  notice?: Notice
}

/** A query runs for 10 seconds at most, but may wait for others of its project. */
const ANSWER_MS = 45_000

const answer = z.object({
  results: z.array(z.array(z.unknown())),
  columns: z.array(z.string()),
  /** Pairs of a column and its type. */
  types: z.array(z.tuple([z.string(), z.string()])).catch([]),
  hasMore: z.boolean().nullish(),
})
export type PosthogAnswer = z.output<typeof answer>

const REFUSED: Partial<Record<ReadFailureReason, string>> = {
  denied: 'PostHog refused. Check the project’s number, and that the key may read queries (query:read).',
  busy: 'PostHog was asked too often. Try again in a few minutes.',
  timeout: 'The query took too long for PostHog. Ask for fewer days or fewer events.',
  unavailable: 'PostHog could not be reached. Check its address and try again.',
}
const refuse = (reason: ReadFailureReason, detail = '') =>
  new (reason === 'denied' ? KeyRefused : Refusal)(
    reason === 'denied' ? 'PRECONDITION_FAILED' : reason === 'busy' ? 'TOO_MANY_REQUESTS' : 'BAD_REQUEST',
    REFUSED[reason] ?? `PostHog refused the query: ${detail.slice(0, 500) || 'it gives no reason.'}`,
  )

/** How many run at this moment, by project: others wait there for their turn. */
const underWay = new Map<string, number>()

/** Values stand in the query as {name}, and are never written into its text. */
export async function askPosthog(
  access: PosthogAccess,
  query: string,
  values: Record<string, string | number | boolean | null> = {},
): Promise<PosthogAnswer> {
  const project = `${access.host} ${access.projectId}`
  const running = underWay.get(project) ?? 0
  if (running >= OPERATING_LIMITS.concurrency) throw refuse('busy')
  underWay.set(project, running + 1)
  try {
    return await ask(access, { kind: 'HogQLQuery', query, values })
  } finally {
    const left = underWay.get(project)! - 1
    if (left) underWay.set(project, left)
    else underWay.delete(project)
  }
}

async function ask({ host, projectId, key, notice }: PosthogAccess, query: object): Promise<PosthogAnswer> {
  const id = crypto.randomUUID()
  const outcome = await askOutside({
    address: `${host}/api/projects/${projectId}/query/`,
    key,
    notice,
    headers: { authorization: `Bearer ${key}` },
    body: { query, refresh: 'blocking', name: `quorvane ${id}`, client_query_id: id },
    answer,
    refusal,
    ms: ANSWER_MS,
  })
  if (outcome.kind === 'answered') return outcome.answer
  if (outcome.kind === 'refused') throw refuse(...failureOf(outcome))
  if (outcome.why === 'denied') throw refuse('denied')
  if (outcome.why === 'too long')
    throw new Refusal('BAD_REQUEST', 'PostHog’s answer is too long to read. Ask for fewer rows or columns.')
  throw outcome.why === 'unreadable' ? noAnswerFrom('PostHog', outcome) : refuse('unavailable')
}

const refusal = z.object({ detail: z.string() })

function failureOf({
  status,
  no,
}: {
  status: number
  no: z.output<typeof refusal>
}): [ReadFailureReason, string?] {
  if (status === 429) return ['busy']
  if (status === 401 || status === 403 || status === 404) return ['denied']
  return /time(d )?[ -]?out|too (slow|long)|max.?execution.?time/i.test(no.detail)
    ? ['timeout']
    : ['invalid_parameters', no.detail]
}
