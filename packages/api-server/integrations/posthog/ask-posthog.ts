// PostHog's own interface, only ever read.
import { OPERATING_LIMITS, type ReadFailureReason } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { Refusal } from '../../refusal.ts'

export interface PosthogAccess {
  /** Without a path. */
  host: string
  projectId: number
  key: string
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
  new Refusal(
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

async function ask({ host, projectId, key }: PosthogAccess, query: object): Promise<PosthogAnswer> {
  const id = crypto.randomUUID()
  const asked = { query, refresh: 'blocking', name: `quorvane ${id}`, client_query_id: id }
  let status: number
  let text: string | null
  try {
    const response = await fetch(`${host}/api/projects/${projectId}/query/`, {
      method: 'POST',
      headers: { authorization: `Bearer ${key}`, 'content-type': 'application/json' },
      body: JSON.stringify(asked),
      // The key is for this address alone.
      redirect: 'error',
      signal: AbortSignal.timeout(ANSWER_MS),
    })
    status = response.status
    text = await textWithin(response, OPERATING_LIMITS.resultBytes)
  } catch {
    throw refuse('unavailable')
  }
  if (text === null)
    throw new Refusal('BAD_REQUEST', 'PostHog’s answer is too long to read. Ask for fewer rows or columns.')
  if (status >= 400) throw refuse(...failureOf(status, text))
  const read = answer.safeParse(jsonOf(text))
  if (!read.success) throw new Refusal('BAD_REQUEST', 'PostHog answered something that Quorvane can’t read.')
  return read.data
}

function failureOf(status: number, text: string): [ReadFailureReason, string?] {
  if (status === 429) return ['busy']
  if (status >= 500) return ['unavailable']
  if (status === 401 || status === 403 || status === 404) return ['denied']
  const { data } = z.object({ detail: z.string() }).safeParse(jsonOf(text))
  const detail = data?.detail ?? ''
  return /time(d )?[ -]?out|too (slow|long)|max.?execution.?time/i.test(detail)
    ? ['timeout']
    : ['invalid_parameters', detail]
}

function jsonOf(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

/** Null when there is more. */
async function textWithin(response: Response, bytes: number): Promise<string | null> {
  const parts: Uint8Array[] = []
  let length = 0
  for await (const part of response.body ?? []) {
    length += part.length
    if (length > bytes) return null
    parts.push(part)
  }
  return Buffer.concat(parts).toString()
}
