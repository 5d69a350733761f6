// The one place that makes a retry harmless: a founder whose answer got lost, or who pressed twice, gets what was
// made the first time.
import { actionHash } from './canonical-json.ts'
import { madeId } from './record-id.ts'
import type { Store } from './store.ts'

/**
 * Made by the caller once for each intent, and sent again with each try of it. Every procedure that makes something
 * or speaks takes one.
 */
export const requestId = madeId.optional()

export interface Request {
  requestId?: string
  [content: string]: unknown
}

/** Ids hold no content, so that one request with other content is known as another intent. */
const keyOf = (request: Request) => `${request.requestId} ${actionHash(request)}`

/** What this very request was answered before, for procedures that ask others before they write. */
export function answered<Answer>(
  store: Store,
  workspaceId: string,
  procedure: string,
  request: Request,
): { answer: Answer } | null {
  const earlier =
    request.requestId &&
    store.get<{ answer: string }>(
      'SELECT answer FROM request_keys WHERE workspace_id = ? AND procedure = ? AND key = ?',
      workspaceId,
      procedure,
      keyOf(request),
    )
  return earlier ? { answer: JSON.parse(earlier.answer) as Answer } : null
}

/**
 * Carries a request out once, however often it comes. The same id with other content is a new intent, since the
 * founder must never hear that words were taken which were not. `request` is all that was asked for; keep ids as the
 * answer rather than records, which change. Only inside a write.
 */
export function once<Answer>(
  store: Store,
  workspaceId: string,
  procedure: string,
  request: Request,
  change: () => Answer,
): Answer {
  if (!request.requestId) return change()
  const earlier = answered<Answer>(store, workspaceId, procedure, request)
  if (earlier) return earlier.answer
  const answer = change()
  store.insert('request_keys', {
    workspace_id: workspaceId,
    procedure,
    key: keyOf(request),
    answer: JSON.stringify(answer ?? null),
    created_at: store.now().toISOString(),
  })
  return answer
}

/**
 * Drops what was answered to this id with any content, and tells it, the latest last: something else takes its place, such
 * as an edited proposal.
 */
export function takeBackAnswers<Answer>(
  store: Store,
  workspaceId: string,
  procedure: string,
  { requestId }: Request,
): Answer[] {
  const ofRequest = `FROM request_keys WHERE workspace_id = ? AND procedure = ? AND substr(key, 1, ?) = ?`
  const given = [workspaceId, procedure, (requestId?.length ?? 0) + 1, `${requestId} `]
  const answers = store.all<{ answer: string }>(`SELECT answer ${ofRequest}`, ...given)
  store.run(`DELETE ${ofRequest}`, ...given)
  return answers.map(({ answer }) => JSON.parse(answer) as Answer)
}
