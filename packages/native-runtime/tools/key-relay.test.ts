import { createServer, get } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { withholdKey } from './key-relay.ts'

const heard: unknown[] = []
let finish = () => {}
const provider = createServer(async (request, response) => {
  heard.push([request.url, request.headers.authorization, await text(request)])
  finish = () => response.end(' and last')
  response.writeHead(201, { 'x-plan': 'half' }).write('first')
})

let relay: Awaited<ReturnType<typeof withholdKey>>
let url: string
let authorization: string
beforeEach(async () => {
  heard.length = 0
  await new Promise<void>(ready => provider.listen(0, '127.0.0.1', ready))
  const { port } = provider.address() as AddressInfo
  const given = { ANTHROPIC_BASE_URL: `http://127.0.0.1:${port}/deep`, ANTHROPIC_AUTH_TOKEN: 'sk-deep' }
  relay = await withholdKey(given)
  url = relay.environment.ANTHROPIC_BASE_URL!
  authorization = `Bearer ${relay.environment.ANTHROPIC_AUTH_TOKEN}`
})
afterEach(async () => {
  await relay.close()
  provider.closeAllConnections()
  await new Promise(closed => provider.close(closed))
})

it('puts the key in, hands on each piece as it comes, and ends', async () => {
  const ask = () =>
    fetch(`${url}/v1/messages?beta=true`, { method: 'POST', headers: { authorization }, body: 'Hi' })
  const answer = await ask()
  expect([answer.status, answer.headers.get('x-plan')]).toEqual([201, 'half'])
  const pieces = answer.body!.pipeThrough(new TextDecoderStream()).getReader()
  expect((await pieces.read()).value).toBe('first')
  finish()
  expect((await pieces.read()).value).toBe(' and last')
  expect(heard).toEqual([['/deep/v1/messages?beta=true', 'Bearer sk-deep', 'Hi']])
  await relay.close()
  await expect(ask()).rejects.toThrow()
})

it.each([
  ['/v1/messages', { authorization: 'Bearer x' }, 401],
  ['/../balance', {}, 403],
  ['/%2e%2e/balance', {}, 403],
  ['http://evil.example/', {}, 403],
])('leads %s nowhere', async (path, headers, status) => {
  const answered = await new Promise(done => {
    get(url, { path, headers: { authorization, ...headers } }, response => done(response.statusCode))
  })
  expect(answered).toBe(status)
  expect(heard).toEqual([])
})
