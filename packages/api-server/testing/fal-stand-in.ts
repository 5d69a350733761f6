// fal as far as Quorvane uses it: a queue that forgets nothing, films that expire, and the ways in which it fails.
import { randomUUID } from 'node:crypto'
import { FAL, type FalSettings } from '../integrations/fal/ask-fal.ts'
import { startService } from './outside-service.ts'
import { recordedFilm } from './recorded-film.ts'

interface Job {
  id: string
  /** Owner and application: the addresses of a job don't name its mode. */
  app: string
  endpoint: string
  input: Record<string, unknown>
  state: 'IN_QUEUE' | 'IN_PROGRESS' | 'COMPLETED'
  refusal: { status: number; body: object } | null
}

export async function startFal({ key = 'key:secret', port = 0, film = recordedFilm } = {}) {
  const refusal = (detail: string) => ({ detail })
  const service = await startService({ port, refusal, answer })
  const own = service.address
  const state = {
    key,
    film,
    jobs: [] as Job[],
    files: new Map<string, Buffer>(),
    expired: false,
    finish(refusal: Job['refusal'] = null) {
      for (const job of state.jobs) Object.assign(job, { state: 'COMPLETED', refusal })
    },
  }

  async function answer(request: Request): Promise<Response> {
    const { pathname } = new URL(request.url)
    const body = Buffer.from(await request.arrayBuffer())
    const say = (status: number, value: object) => Response.json(value, { status })
    if (pathname.startsWith('/files/')) {
      if (request.method === 'PUT') {
        state.files.set(pathname, body)
        return say(200, {})
      }
      const headers = { 'content-type': 'video/mp4' }
      return state.expired
        ? new Response(null, { status: 404, headers })
        : new Response(new Uint8Array(state.film), { headers })
    }
    if (request.headers.get('authorization') !== `Key ${state.key}`)
      return say(401, refusal('Cannot access application: invalid key.'))
    if (pathname === '/models/pricing') return say(200, { prices: [] })
    if (pathname === '/storage/upload/initiate') {
      const file = `${own}/files/${randomUUID()}`
      return say(200, { upload_url: file, file_url: file })
    }
    const [, app, id, asks] = /^\/([^/]+\/[^/]+)\/requests\/([^/]+)(\/status)?$/.exec(pathname) ?? []
    if (id) {
      const job = state.jobs.find(job => job.id === id && job.app === app)
      if (!job) return say(404, refusal('Not found'))
      if (asks) return say(job.state === 'COMPLETED' ? 200 : 202, { status: job.state })
      if (job.state !== 'COMPLETED') return say(400, refusal('Request is still in progress'))
      if (job.refusal) return say(job.refusal.status, job.refusal.body)
      return say(200, { video: { url: `${own}/files/${job.id}`, content_type: 'video/mp4' }, seed: 1 })
    }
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
    const place = `${own}/${job.app}/requests/${job.id}`
    return say(200, {
      request_id: job.id,
      status: 'IN_QUEUE',
      queue_position: 0,
      status_url: `${place}/status`,
      response_url: place,
      cancel_url: `${place}/cancel`,
    })
  }

  return {
    ...service,
    state,
    settings: { ...FAL, queue: own, rest: own, api: own, askSeconds: 0.02 } satisfies FalSettings,
  }
}
