import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { Agent, Client, fetch as send } from 'undici'
import { afterEach, expect, it } from 'vitest'
import { startTestServer, type TestServer } from '../testing/test-server.ts'
import { provenConnector, provesItself } from './client.ts'
import { keyFile, proofOf, readKey } from './key.ts'

const closing: (() => unknown)[] = []
afterEach(async () => {
  for (const close of closing.splice(0)) await close()
})

async function ours(): Promise<TestServer> {
  const server = await startTestServer()
  closing.push(server.close)
  return server
}

/** Another program on a port of this machine, and all that it is told. */
async function impostor(answer: (request: IncomingMessage) => Promise<string> | string) {
  const heard: string[] = []
  const server = createServer(async (request, response) => {
    heard.push(`${request.url} ${JSON.stringify(request.headers)}`)
    response.end(await answer(request))
  })
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  closing.push(() => server.close().closeAllConnections())
  return { heard, port: (server.address() as AddressInfo).port }
}

it('hands the session to our own server over as many connections as it takes', async () => {
  const { address, folder, signIn } = await ours()
  const token = await signIn('ada@example.com')
  const dispatcher = new Agent({ connect: provenConnector(keyFile(folder)) })
  const answers = await Promise.all(
    Array.from({ length: 8 }, () =>
      send(`${address}/api/auth/get-session`, { dispatcher, headers: { authorization: `Bearer ${token}` } }),
    ),
  )
  for (const answer of answers)
    expect(await answer.json()).toMatchObject({ user: { email: 'ada@example.com' } })
  await dispatcher.close()
})

it('tells another program on the port nothing, also one that asks the real server for its proof', async () => {
  const { address, folder } = await ours()
  const programs = [
    await impostor(() => 'null'),
    await impostor(async request => (await fetch(`${address}${request.url}`)).text()),
  ]
  for (const { heard, port } of programs) {
    expect(await provesItself(keyFile(folder), port)).toBe(false)
    const dispatcher = new Agent({ connect: provenConnector(keyFile(folder)) })
    const headers = { authorization: 'Bearer secret' }
    await expect(send(`http://127.0.0.1:${port}/trpc/x`, { dispatcher, headers })).rejects.toThrow()
    expect(heard.join()).not.toContain('secret')
    await dispatcher.destroy()
  }
})

it('takes no program for the application that shows a proof from another connection', async () => {
  const { address, folder, codes } = await ours()
  const email = 'ada@example.com'
  const ask = { method: 'POST', body: JSON.stringify({ email, type: 'sign-in' }) } as const
  const dispatcher = new Agent({ connect: provenConnector(keyFile(folder)) })
  await send(`${address}/api/auth/email-otp/send-verification-otp`, { ...ask, dispatcher })

  const nonce = '0'.repeat(64)
  const proof = proofOf(readKey(keyFile(folder))!, 'application', nonce, Number(new URL(address).port))
  const program = new Client(address)
  for (const question of [`nonce=${nonce}&proof=${proof}`, `nonce=${nonce}`, `proof=${proof}`])
    await (await program.request({ method: 'GET', path: `/own-server?${question}` })).body.dump()
  // The application's code is good for the application alone.
  const body = JSON.stringify({ email, otp: codes.get(email) })
  const path = '/api/auth/sign-in/email-otp'
  expect((await program.request({ method: 'POST', path, body })).statusCode).toBe(400)
  expect((await send(address + path, { method: 'POST', body, dispatcher })).status).toBe(200)
  await Promise.all([program.destroy(), dispatcher.destroy()])
})
