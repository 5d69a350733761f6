// PostHog as far as Quorvane asks it: one project of events, with the limits that surprise.
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'

interface Asked {
  query: { kind: string; query: string; values: Record<string, unknown> }
}

export async function startPosthog(events: string[]) {
  const state = {
    events,
    key: 'phx_reader',
    /** What happens instead of an answer. */
    failure: null as { status: number; detail: string } | null,
    asked: [] as Asked['query'][],
    waitFor: null as Promise<void> | null,
  }
  const server = createServer(async (request, response) => {
    const answer = (status: number, body: object) =>
      response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body))
    const { query } = JSON.parse(await text(request)) as Asked
    if (request.headers.authorization !== `Bearer ${state.key}`)
      return answer(403, { type: 'authentication_error', detail: 'API key missing scope query:read' })
    if (request.url !== '/api/projects/7/query/') return answer(404, { detail: 'Not found.' })
    state.asked.push(query)
    await state.waitFor
    if (state.failure) return answer(state.failure.status, { detail: state.failure.detail })
    if (/\boffset\b/i.test(query.query)) return answer(400, { detail: 'OFFSET is not supported.' })
    const limit = Number(/\blimit (\d+)/i.exec(query.query)?.[1] ?? 100)
    const wanted = state.events.filter(event => !query.values.name || event === query.values.name)
    answer(200, {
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
  })
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  return {
    state,
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close: () => new Promise(done => server.close(done).closeAllConnections()),
  }
}
