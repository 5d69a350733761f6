// How the stand-in takes requests: what a route sees, and what it may answer.
export interface Asked {
  /** What the pattern of the route left open, in its order. */
  path: string[]
  query: Record<string, string>
  body: Record<string, unknown>
  headers: Record<string, string>
}

/** [method, path with ":" for what is left open, answer] */
export type Route = [string, string, (asked: Asked) => unknown]

/** An answer that is no 200. */
export class Refused extends Error {
  constructor(
    readonly status: number,
    error: string,
    readonly more: Record<string, unknown> = {},
  ) {
    super(error)
  }
}

/** Answers in pages, as most lists of the service do. */
export function paged<Row>(rows: Row[], { page = '1', limit = '50' }: Asked['query']) {
  if (Number(limit) > 100) throw new Refused(400, 'limit must be at most 100.')
  const from = (Number(page) - 1) * Number(limit)
  return {
    rows: rows.slice(from, from + Number(limit)),
    pagination: {
      page: Number(page),
      limit: Number(limit),
      total: rows.length,
      pages: Math.max(1, Math.ceil(rows.length / Number(limit))),
    },
  }
}

/** Answers up to an opaque place, as its inbox does. */
export function cursored<Row>(rows: Row[], { cursor, limit = '50' }: Asked['query']) {
  const from = cursor ? Number(Buffer.from(cursor, 'base64url').toString()) : 0
  const next = from + Number(limit)
  const hasMore = next < rows.length
  const nextCursor = hasMore ? Buffer.from(String(next)).toString('base64url') : null
  return { data: rows.slice(from, next), pagination: { hasMore, nextCursor, cursor: nextCursor } }
}

/** The first answer again for a repeated key; another body under the same key is refused. */
export function remembering() {
  const known = new Map<string, { body: string; answer: unknown }>()
  return ({ headers, body }: Asked, change: () => unknown) => {
    const key = headers['idempotency-key']
    if (!key) return change()
    const text = JSON.stringify(body)
    const earlier = known.get(key)
    if (earlier && earlier.body !== text) throw new Refused(422, 'This key was used with another body.')
    const answer = earlier ? earlier.answer : change()
    known.set(key, { body: text, answer })
    return answer
  }
}
