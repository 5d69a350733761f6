import { expect, test, vi } from 'vitest'
import { createDeepSeekCredentials } from './model-keys.ts'

function setUp(answer: () => Response | Promise<Response> = () => new Response()) {
  const keys = new Map<string, string>()
  const state = { account: 'ada' as string | null }
  const request = vi.fn(async (_request: Request) => answer())
  const credentials = createDeepSeekCredentials({
    accountId: () => state.account,
    store: account => ({
      read: async () => keys.get(account) ?? null,
      async write(key) {
        if (key === null) keys.delete(account)
        else keys.set(account, key)
      },
    }),
    request,
  })
  return { ...credentials, keys, request, state }
}
const CHANGED = 'The account changed. Sign in and try again.'

test('a proved key is kept for its account, and never for another', async () => {
  const { save, status, read, keys, request, state } = setUp()
  expect(await save('ada', '  sk-secret ')).toEqual({ configured: true })
  expect(request.mock.calls[0]![0].headers.get('authorization')).toBe('Bearer sk-secret')
  expect(keys.get('ada')).toBe('sk-secret')
  await expect(status('ben')).rejects.toThrow(CHANGED)
  state.account = 'ben'
  expect(await status('ben')).toEqual({ configured: false })
  await expect(read('ada')).rejects.toThrow(CHANGED)
})

test.each([[''], ['sk-'], ['sk-a b'], ['secret'], [`sk-${'x'.repeat(4094)}`], [7], [undefined]])(
  'refuses %s without asking the provider',
  async key => {
    const { save, request } = setUp()
    await expect(save('ada', key)).rejects.toThrow('Enter a valid DeepSeek API key.')
    expect(request).not.toHaveBeenCalled()
  },
)

test.each([
  [401, 'DeepSeek rejected this API key. Check it and try again.'],
  [429, 'DeepSeek is unavailable. Try again.'],
  [0, 'Could not reach DeepSeek. Try again.'],
])('a provider that answers %i leaves nothing stored', async (status, sentence) => {
  const { save, keys } = setUp(() => (status ? new Response(null, { status }) : Promise.reject(new Error())))
  await expect(save('ada', 'sk-secret')).rejects.toThrow(sentence)
  expect(keys.size).toBe(0)
})

test('an account that signs out during the proof keeps no key', async () => {
  const { save, keys, state } = setUp(() => {
    state.account = null
    return new Response()
  })
  await expect(save('ada', 'sk-secret')).rejects.toThrow(CHANGED)
  expect(keys.size).toBe(0)
})

test('removing works with nothing stored', async () => {
  expect(await setUp().save('ada', null)).toEqual({ configured: false })
})
