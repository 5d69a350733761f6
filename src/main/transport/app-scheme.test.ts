// The scheme against a real server on this machine: what leaves, what comes back, and what a change of session cuts.
import { mkdirSync, writeFileSync } from 'node:fs'
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import path from 'node:path'
import type { SchemeRequest } from '@quorvane/desktop-platform'
import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest'
import { temporaryFolder } from '../testing/start-application.ts'
import { apiFetch } from './api-fetch.ts'
import { type AppProtocolHandler, createAppProtocolHandler } from './app-scheme.ts'

let server: Server
let answer: (request: IncomingMessage, response: ServerResponse) => void
let received: IncomingMessage[]
let token: string | null
let mutations: number
let handle: AppProtocolHandler
const folder = path.join(temporaryFolder(), 'renderer')

beforeAll(async () => {
  mkdirSync(folder, { recursive: true })
  writeFileSync(path.join(folder, 'index.html'), 'the page')
  writeFileSync(path.join(folder, '../secret.txt'), 'secret')
  server = createServer((request, response) => {
    received.push(request)
    answer(request, response)
  })
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
})
afterAll(() => {
  server.closeAllConnections()
  server.close()
})

beforeEach(() => {
  received = []
  token = 'the.token'
  mutations = 0
  answer = (_request, response) => response.end('ok')
  handle = createAppProtocolHandler({
    rendererFolder: folder,
    apiOrigin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    appVersion: '1.2.3',
    developmentOrigin: 'http://localhost:5173',
    getToken: () => token,
    fetch: apiFetch,
    onMutation: () => mutations++,
  })
})

const ask = (
  url: string,
  options: Partial<Omit<SchemeRequest, 'headers'>> & { headers?: Record<string, string> } = {},
) =>
  handle({
    method: 'GET',
    body: null,
    signal: new AbortController().signal,
    initiator: 'quorvane-app://app',
    ...options,
    url: url.includes('://') ? url : `quorvane-app://app${url}`,
    headers: new Headers(options.headers),
  })
const outcome = async (asked: Promise<Response>) => {
  const response = await asked
  return `${response.status} ${await response.text()}`
}

describe('files', () => {
  test('serves the page under the shell policy', async () => {
    const response = await ask('/', { initiator: null })
    expect(await response.text()).toBe('the page')
    expect(response.headers.get('content-type')).toBe('text/html; charset=utf-8')
    expect(response.headers.get('content-security-policy')).toBe(
      "default-src 'self'; script-src 'self'; style-src 'self' 'unsafe-inline'; font-src 'self' data:; img-src 'self' data: blob:; media-src 'self' blob:; connect-src 'self'; frame-src 'self' quorvane-studio:; object-src 'none'; base-uri 'self'; form-action 'none'; frame-ancestors 'none'",
    )
  })

  test.each([
    ['/index.html?x#y', '200 the page'],
    ['/missing.js', '404 Not found'],
    ['/../secret.txt', '403 Blocked'],
    ['/%2e%2e/secret.txt', '403 Blocked'],
    ['/..%2fsecret.txt', '403 Blocked'],
    ['/%2e', '403 Blocked'],
    ['/%', '403 Blocked'],
    ['/%00', '404 Not found'],
    ['quorvane-app://other/index.html', '403 Blocked'],
    ['quorvane-app://user@app/index.html', '403 Blocked'],
    ['quorvane-studio://app/index.html', '403 Blocked'],
  ])('%s: %s', async (url, expected) => {
    expect(await outcome(ask(url))).toBe(expected)
  })

  test('only reads, and only for its own pages', async () => {
    expect(await outcome(ask('/', { method: 'POST' }))).toBe('405 Blocked')
    expect(await outcome(ask('/', { method: 'HEAD' }))).toBe('200 ')
    expect(await outcome(ask('/', { initiator: 'quorvane-studio://set-1' }))).toBe('403 Blocked')
  })
})

describe('the API', () => {
  test.each([
    ['GET', '/trpc/listWorkspaces,getNative.x?batch=1', '200'],
    ['GET', '/trpc', '200'],
    ['GET', '/trpc/a/b', '403'],
    ['GET', '/trpc/a-b', '403'],
    ['GET', '/trpc/../auth', '403'],
    ['GET', '/api/auth/get-session', '403'],
    ['GET', '/upload', '403'],
    ['POST', '/upload', '200'],
    ['HEAD', '/media/m_1-2', '200'],
    ['POST', '/media/m_1', '403'],
    ['GET', '/media/%2e%2e', '403'],
    ['GET', '/users/u1/avatar', '200'],
    ['DELETE', '/trpc/x', '403'],
  ])('%s %s answers %s', async (method, path, status) => {
    const response = await ask(`/api${path}`, { method })
    expect(String(response.status)).toBe(status)
    expect(received).toHaveLength(status === '200' ? 1 : 0)
    if (status === '200') expect(received[0]!.url).toBe(path)
  })

  test.each([[null], ['quorvane-studio://set-1'], ['https://elsewhere.example'], ['null']])(
    'refuses the initiator %s',
    async initiator => {
      expect(await outcome(ask('/api/trpc/x', { initiator }))).toBe('403 Blocked')
    },
  )

  test('passes on only what it knows, in both directions', async () => {
    answer = (_request, response) => {
      response.writeHead(206, 'Part', {
        'content-type': 'image/png',
        'content-range': 'bytes 0-1/9',
        'set-cookie': 'a=b',
        'cache-control': 'max-age=9',
        location: '/elsewhere',
        etag: '"1"',
      })
      response.end('ok')
    }
    const response = await ask('/api/media/m1', {
      headers: {
        cookie: 'a=b',
        'x-extra': '1',
        authorization: 'Bearer mine',
        range: 'bytes=0-1',
        accept: 'image/*',
      },
    })
    const { headers } = received[0]!
    expect(headers).toMatchObject({
      authorization: 'Bearer the.token',
      origin: 'quorvane-app://app',
      range: 'bytes=0-1',
      accept: 'image/*',
      'x-quorvane-client': 'desktop',
      'x-quorvane-client-version': '1.2.3',
    })
    expect([headers.cookie, headers['x-extra']]).toEqual([undefined, undefined])
    expect([response.status, response.statusText]).toEqual([206, 'Part'])
    expect(Object.fromEntries(response.headers)).toEqual({
      'cache-control': 'no-store',
      'content-range': 'bytes 0-1/9',
      'content-security-policy': "sandbox; default-src 'none'; frame-ancestors 'none'",
      'content-type': 'image/png',
      etag: '"1"',
      'x-content-type-options': 'nosniff',
    })
    expect(await response.text()).toBe('ok')
  })

  test('answers a preflight; only the development page gets cross-origin headers', async () => {
    const own = await ask('/api/trpc/x', { method: 'OPTIONS' })
    expect([own.status, [...own.headers]]).toEqual([204, []])
    const development = await ask('/api/trpc/x', { method: 'OPTIONS', initiator: 'http://localhost:5173' })
    expect(development.headers.get('access-control-allow-origin')).toBe('http://localhost:5173')
  })

  test('signed out, unreachable and redirected calls each say so', async () => {
    answer = (_request, response) => response.writeHead(302, { location: 'http://127.0.0.1:1/' }).end()
    expect(await outcome(ask('/api/trpc/x'))).toBe('502 Redirect blocked')
    answer = (_request, response) => response.destroy()
    expect(await outcome(ask('/api/trpc/x'))).toBe('503 Connection unavailable')
    token = null
    expect(await outcome(ask('/api/trpc/x'))).toBe('401 Sign in required')
  })

  test('a refused change still makes the catalog stale; a read does not', async () => {
    answer = (_request, response) => response.writeHead(400).end()
    await ask('/api/trpc/x')
    expect(mutations).toBe(0)
    expect((await ask('/api/trpc/x', { method: 'POST' })).status).toBe(400)
    expect(mutations).toBe(1)
  })

  test('streams an upload as it arrives', async () => {
    const pieces: string[] = []
    let arrived = () => {}
    answer = (request, response) => {
      request.on('data', piece => {
        pieces.push(String(piece))
        arrived()
      })
      request.on('end', () => response.end('stored'))
    }
    const pipe = new TransformStream<Uint8Array, Uint8Array>()
    const writer = pipe.writable.getWriter()
    const uploaded = ask('/api/upload', { method: 'POST', body: pipe.readable })
    for (const piece of ['one', 'two']) {
      const heard = new Promise<void>(done => {
        arrived = done
      })
      void writer.write(new TextEncoder().encode(piece))
      // The server has this piece before the next one is written.
      await heard
    }
    void writer.close()
    expect(await outcome(uploaded)).toBe('200 stored')
    expect(pieces).toEqual(['one', 'two'])
  })
})

describe('a change of session', () => {
  /** An event stream that has delivered its first event. */
  async function openStream() {
    let stream: ServerResponse | undefined
    answer = (_request, response) => {
      stream = response
      response.writeHead(200, { 'content-type': 'text/event-stream' })
      response.write('first')
    }
    const response = await ask('/api/trpc/onWorkspaceUpdate')
    const reader = response.body!.getReader()
    expect(new TextDecoder().decode((await reader.read()).value)).toBe('first')
    const closed = new Promise(done => stream!.on('close', done))
    return { reader, stream: stream!, closed }
  }

  test('no event of the old session arrives after the token changed', async () => {
    const { reader, stream, closed } = await openStream()
    token = 'other.token'
    stream.write('second')
    await expect(reader.read()).rejects.toThrow('Session changed.')
    await closed
  })

  test('open streams end at once, with a failure', async () => {
    const { reader, closed } = await openStream()
    const next = expect(reader.read()).rejects.toThrow('Session changed.')
    handle.abortSessionRequests()
    await next
    await closed
  })

  test('a call still waiting for its answer says that the session changed', async () => {
    const arrived = new Promise<void>(done => {
      answer = () => done()
    })
    const waiting = ask('/api/trpc/x')
    await arrived
    handle.abortSessionRequests()
    expect(await outcome(waiting)).toBe('401 Session changed')
  })

  test('an interrupted body fails, and a page that turns away ends the call', async () => {
    const interrupted = await openStream()
    const next = expect(interrupted.reader.read()).rejects.toThrow('Connection interrupted.')
    interrupted.stream.destroy()
    await next
    const left = await openStream()
    await left.reader.cancel()
    await left.closed
  })
})
