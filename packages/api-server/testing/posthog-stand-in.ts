// PostHog as far as Quorvane asks it: one project of events, with the limits that surprise.
import { startService } from './outside-service.ts'

interface Asked {
  query: { kind: string; query: string; values: Record<string, unknown> }
}

export async function startPosthog(events: string[]) {
  const state = {
    events,
    key: 'phx_reader',
    asked: [] as Asked['query'][],
    waitFor: null as Promise<void> | null,
  }
  async function answer(request: Request): Promise<Response> {
    const say = (status: number, body: object) => Response.json(body, { status })
    const { query } = (await request.json()) as Asked
    if (request.headers.get('authorization') !== `Bearer ${state.key}`)
      return say(403, { type: 'authentication_error', detail: 'API key missing scope query:read' })
    if (new URL(request.url).pathname !== '/api/projects/7/query/') return say(404, { detail: 'Not found.' })
    state.asked.push(query)
    await state.waitFor
    if (/\boffset\b/i.test(query.query)) return say(400, { detail: 'OFFSET is not supported.' })
    const limit = Number(/\blimit (\d+)/i.exec(query.query)?.[1] ?? 100)
    const wanted = state.events.filter(event => !query.values.name || event === query.values.name)
    return say(200, {
      results: wanted.slice(0, limit).map((event, at) => [event, at, null]),
      columns: ['event', 'n', 'last'],
      types: [
        ['event', 'String'],
        ['n', 'UInt64'],
        ['last', "Nullable(DateTime64(6, 'UTC'))"],
      ],
      hasMore: wanted.length > limit,
      limit,
    })
  }
  return { ...(await startService({ answer, refusal: detail => ({ detail }) })), state }
}
