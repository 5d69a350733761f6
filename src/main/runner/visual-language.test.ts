import { expect, test, vi } from 'vitest'
import {
  createVisualLanguagePublisher,
  createVisualLanguageUpload,
  visualLanguageFingerprint,
} from './visual-language.ts'

test('a workspace is sent when it changed, one run after the other', async () => {
  const state = { fingerprint: '1', language: 'blue' as string | null, fail: false }
  const sent: string[] = []
  const publisher = createVisualLanguagePublisher({
    fingerprint: async () => state.fingerprint,
    collect: async () => state.language,
    async put(slug, language) {
      if (state.fail) throw new Error('The API answered 500.')
      sent.push(`${slug} ${language}`)
    },
  })
  await Promise.all([publisher.publish('one'), publisher.publish('one'), publisher.publish('two')])
  expect(sent.sort()).toEqual(['one blue', 'two blue'])

  Object.assign(state, { fingerprint: '2', fail: true })
  const failed = expect(publisher.publish('one')).rejects.toThrow('The API answered 500.')
  const next = publisher.publish('one').catch(() => 'failed as well')
  await failed
  await next
  state.fail = false
  await publisher.publish('one')
  expect(sent).toHaveLength(3)

  Object.assign(state, { fingerprint: '3', language: null })
  await publisher.publish('one')
  state.language = 'red'
  await publisher.publish('one')
  expect(sent).toHaveLength(3)
})

test('only what was designed elsewhere counts for the fingerprint', () => {
  const projects = [
    { id: 'set-a', origin: 'import', headCheckpoint: 3 },
    { id: 'set-b', headCheckpoint: 9 },
    { id: 'set-c', origin: 'code', headCheckpoint: null },
  ]
  expect(visualLanguageFingerprint('r1', projects)).toBe('r1|set-a:3,set-c:null')
  expect(visualLanguageFingerprint(null, [])).toBe('none|')
})

test('the upload says who sends it, and fails with the answer', async () => {
  const fetch = vi.fn(async (_request: Request) => new Response(null, { status: 413 }))
  const state = { token: null as string | null }
  const upload = createVisualLanguageUpload({
    request: { apiOrigin: 'https://api.example', appVersion: '1.2.3' },
    token: () => state.token,
    fetch,
  })
  await expect(upload('one', {})).rejects.toThrow('Sign in first.')
  state.token = 'a.b'
  await expect(upload('one', { css: '' })).rejects.toThrow('The API answered 413.')
  const [request] = fetch.mock.calls[0]!
  expect([request.method, request.url, await request.json()]).toEqual([
    'POST',
    'https://api.example/trpc/putWorkspaceVisualLanguage',
    { workspaceSlug: 'one', language: { css: '' } },
  ])
  expect(Object.fromEntries(request.headers)).toMatchObject({
    authorization: 'Bearer a.b',
    'content-type': 'application/json',
    'x-quorvane-client': 'desktop',
    'x-quorvane-client-version': '1.2.3',
  })
})
