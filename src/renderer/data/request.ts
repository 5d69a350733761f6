import { useState } from 'react'

/**
 * Gives each intent of the founder's its own request id, by which the server knows a try that it already carried
 * out. Tried again with the same content, an intent keeps the id; it ends once it was carried out, or once the
 * founder went on to something else.
 */
export function createRequests() {
  const open = new Map<string, { requestId: string; underWay: number }>()
  return async <Content extends object, Answer>(
    content: Content,
    send: (request: Content & { requestId: string }) => Promise<Answer>,
  ): Promise<Answer> => {
    const key = JSON.stringify(content)
    for (const [other, { underWay }] of open) if (other !== key && !underWay) open.delete(other)
    const intent = open.get(key) ?? { requestId: crypto.randomUUID(), underWay: 0 }
    open.set(key, intent)
    intent.underWay++
    try {
      const answer = await send({ ...content, requestId: intent.requestId })
      if (open.get(key) === intent) open.delete(key)
      return answer
    } finally {
      intent.underWay--
    }
  }
}

/**
 * For each procedure that makes something or speaks:
 * `const create = useRequest(useMutation(trpc.createThing.mutationOptions()).mutateAsync)`.
 */
export function useRequest<Request extends { requestId?: string | undefined }, Answer>(
  send: (request: Request) => Promise<Answer>,
) {
  const [requests] = useState(createRequests)
  return (content: Omit<Request, 'requestId'>): Promise<Answer> =>
    requests(content, request => send(request as Omit<Request, 'requestId'> as Request))
}
