import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, it, onTestFinished, vi } from 'vitest'
import { z } from 'zod'
import { askOutside, fetchThroughDoor, NoAnswer } from './ask.ts'
import { readPages } from './read-pages.ts'

const KEY = 'sk_"secret"'
let answer = (_response: ServerResponse) => {}
const server = createServer((_, response) => answer(response))
let address = ''
beforeAll(async () => {
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})
afterAll(() => {
  server.closeAllConnections()
  server.close()
})

const limits = { key: KEY, refusal: z.object({ error: z.string() }), bytes: 1000 }
const ask = (more = {}) =>
  askOutside({ ...limits, address, headers: {}, answer: z.object({ sent: z.literal(true) }), ...more })
const says = (status: number, body: unknown) => (response: ServerResponse) =>
  response.writeHead(status).end(typeof body === 'string' ? body : JSON.stringify(body))
const PAGE = '<!doctype html><title>Sign in to the network</title>'

it.each<[string, typeof answer, object]>([
  ['its documented answer', says(200, { sent: true }), { kind: 'answered', answer: { sent: true } }],
  [
    'a no, without the key that it repeats',
    says(422, { error: `Not for ${KEY}.` }),
    { kind: 'refused', status: 422, no: { error: 'Not for ….' } },
  ],
  ['a page with status 200', says(200, PAGE), { kind: 'unknown', why: 'unreadable' }],
  ['a page with status 404', says(404, PAGE), { kind: 'unknown', why: 'unreadable' }],
  ['a 401 in other words', says(401, {}), { kind: 'unknown', why: 'denied' }],
  ['nothing with status 200', says(200, ''), { kind: 'unknown', why: 'unreadable' }],
  ['another object', says(200, { ok: true }), { kind: 'unknown', why: 'unreadable' }],
  [
    'trouble that it words',
    says(503, { error: 'Later' }),
    { kind: 'unknown', why: 'trouble', no: { error: 'Later' } },
  ],
  ['more than anybody reads', says(200, { sent: true, x: 'x'.repeat(1000) }), { why: 'too long' }],
  [
    'an answer that breaks off',
    response => {
      response.writeHead(200, { 'content-length': 100 }).write('{"sent": true')
      setTimeout(() => response.destroy(), 20)
    },
    { kind: 'unknown', why: 'lost' },
  ],
  [
    'another address',
    response => response.writeHead(302, { location: '/elsewhere' }).end(),
    { kind: 'unknown', why: 'lost' },
  ],
])('takes %s for what it proves', async (_, does, outcome) => {
  answer = does
  expect(await ask()).toMatchObject(outcome)
})

it('tells silence from nobody there', async () => {
  answer = () => {}
  expect(await ask({ ms: 50 })).toMatchObject({ kind: 'unknown', why: 'late' })
  expect(await ask({ address: 'http://127.0.0.1:2' })).toMatchObject({ kind: 'unknown', why: 'unsent' })
})

const failed = (syscall: string, code: string) => Object.assign(new Error(code), { syscall, code })

it.each([
  ['no way to the host', 'unsent', failed('connect', 'EHOSTUNREACH')],
  ['an unknown name', 'unsent', failed('getaddrinfo', 'ENOTFOUND')],
  [
    'nobody at any of its addresses',
    'unsent',
    new AggregateError([failed('connect', 'ENETUNREACH'), failed('connect', 'ECONNREFUSED')]),
  ],
  ['a way that ends while the answer is awaited', 'lost', failed('read', 'EHOSTUNREACH')],
  ['a network that goes while the request is written', 'lost', failed('write', 'ENETUNREACH')],
])('takes %s for %s', async (_, why, cause) => {
  // Loopback never fails so.
  const fetch = vi.spyOn(globalThis, 'fetch').mockRejectedValue(new TypeError('fetch failed', { cause }))
  onTestFinished(() => fetch.mockRestore())
  expect(await ask()).toMatchObject({ kind: 'unknown', why })
})

it('gives a client library whole, clean JSON or nothing', async () => {
  const get = () => fetchThroughDoor(limits)(new Request(address))
  answer = says(200, { name: KEY })
  expect(await (await get()).json()).toEqual({ name: '…' })
  answer = says(200, PAGE)
  await expect(get()).rejects.toBeInstanceOf(NoAnswer)
})

it.each<[string, (page: number) => number | null, object]>([
  ['to its end', page => (page < 3 ? page + 1 : null), { rows: [1, 2, 3], isComplete: true }],
  ['that leads back to itself', page => (page % 2) + 1, { rows: [1, 2, 1], isComplete: false }],
  ['without end', page => page + 1, { rows: { length: 20 }, isComplete: false }],
])('reads a list %s', async (_, next, found) => {
  expect(await readPages(async (page: number = 1) => ({ rows: [page], next: next(page) }))).toMatchObject(
    found,
  )
})
