// fal as far as Quorvane uses it: a queue that forgets nothing, films that expire, and the ways in which it fails.
import { randomUUID } from 'node:crypto'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { buffer } from 'node:stream/consumers'
import { FAL, type FalSettings } from '../integrations/fal/ask-fal.ts'

interface Job {
  id: string
  /** Owner and application: the addresses of a job don't name its mode. */
  app: string
  endpoint: string
  input: Record<string, unknown>
  state: 'IN_QUEUE' | 'IN_PROGRESS' | 'COMPLETED'
  refusal: { status: number; body: object } | null
}

export async function startFal({ key = 'key:secret', port = 0, film = Buffer.from('film') as Buffer } = {}) {
  const state = {
    key,
    film,
    jobs: [] as Job[],
    files: new Map<string, Buffer>(),
    /** What happens to the next submission. */
    submission: 'accept' as 'accept' | 'accept and drop the answer' | 'fail' | 'refuse',
    expired: false,
    /** Refuses everything in these words. */
    complaint: null as string | null,
    /** The heads of everything that was asked, to see where the key went. */
    asked: [] as { path: string; authorized: boolean }[],
    /** Hears of each request before it is answered. */
    async hear(_asked: string) {},
    finish(refusal: Job['refusal'] = null) {
      for (const job of state.jobs) Object.assign(job, { state: 'COMPLETED', refusal })
    },
  }
  const server = createServer(async (request, response) => {
    const { pathname } = new URL(request.url!, 'http://fal')
    const authorized = request.headers.authorization === `Key ${state.key}`
    state.asked.push({ path: pathname, authorized: request.headers.authorization !== undefined })
    const body = await buffer(request)
    await state.hear(`${request.method} ${pathname}`)
    const answer = (status: number, value: object) => {
      response.writeHead(status, { 'content-type': 'application/json' })
      response.end(JSON.stringify(value))
    }
    const own = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
    if (pathname.startsWith('/files/')) {
      if (request.method === 'PUT') {
        state.files.set(pathname, body)
        return answer(200, {})
      }
      response.writeHead(state.expired ? 404 : 200, { 'content-type': 'video/mp4' })
      return response.end(state.expired ? undefined : state.film)
    }
    if (!authorized) return answer(401, { detail: 'Cannot access application: invalid key.' })
    if (state.complaint) return answer(403, { detail: state.complaint })
    if (pathname === '/models/pricing') return answer(200, { prices: [] })
    if (pathname === '/storage/upload/initiate') {
      const file = `${own}/files/${randomUUID()}`
      return answer(200, { upload_url: file, file_url: file })
    }
    const [, app, id, asks] = /^\/([^/]+\/[^/]+)\/requests\/([^/]+)(\/status)?$/.exec(pathname) ?? []
    if (id) {
      const job = state.jobs.find(job => job.id === id && job.app === app)
      if (!job) return answer(404, { detail: 'Not found' })
      if (asks) return answer(job.state === 'COMPLETED' ? 200 : 202, { status: job.state })
      if (job.state !== 'COMPLETED') return answer(400, { detail: 'Request is still in progress' })
      if (job.refusal) return answer(job.refusal.status, job.refusal.body)
      return answer(200, { video: { url: `${own}/files/${job.id}`, content_type: 'video/mp4' }, seed: 1 })
    }
    if (state.submission === 'refuse')
      return answer(422, {
        detail: [{ loc: ['body', 'prompt'], msg: 'The prompt names a person.', type: 'x' }],
      })
    if (state.submission === 'fail') return answer(503, { detail: 'Unavailable' })
    const endpoint = pathname.slice(1)
    const job: Job = {
      id: randomUUID(),
      app: endpoint.split('/').slice(0, 2).join('/'),
      endpoint,
      input: JSON.parse(String(body)),
      state: 'IN_QUEUE',
      refusal: null,
    }
    state.jobs.push(job)
    if (state.submission === 'accept and drop the answer') return request.socket.destroy()
    const place = `${own}/${job.app}/requests/${job.id}`
    answer(200, {
      request_id: job.id,
      status: 'IN_QUEUE',
      queue_position: 0,
      status_url: `${place}/status`,
      response_url: place,
      cancel_url: `${place}/cancel`,
    })
  })
  await new Promise<void>(resolve => server.listen(port, '127.0.0.1', resolve))
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  return {
    state,
    settings: { ...FAL, queue: address, rest: address, api: address, askSeconds: 0.02 } satisfies FalSettings,
    close: () =>
      new Promise<void>(resolve => {
        server.close(() => resolve())
        server.closeAllConnections()
      }),
  }
}
