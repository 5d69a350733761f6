import { expect, it, vi } from 'vitest'
import { answerProof } from '../testing/own-server.ts'
import { fetchOwn } from './own-server.ts'

it('sends the session to no other program that answers in the place of the server', async () => {
  delete window.desktop
  let isOwn = true
  const heard: string[] = []
  vi.stubGlobal('fetch', async (address: string, options: RequestInit) => {
    if (options.credentials === 'include') heard.push(address)
    return (isOwn && answerProof(address)) || new Response('0'.repeat(64))
  })
  const ask = (address: string) => fetchOwn(address, { credentials: 'include' })
  await ask('/first')
  isOwn = false
  await expect(ask('/while-it-is-stopped')).rejects.toThrow('Another program')
  isOwn = true
  await ask('/once-it-is-back')
  expect(heard).toEqual(['/first', '/once-it-is-back'])
})
