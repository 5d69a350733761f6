import { expect, it } from 'vitest'
import { normalizeDesktopMedia } from './media.ts'

const API = 'https://api.example.com'
const normalized = (value: unknown) => normalizeDesktopMedia(value, `${API}/`, 'quorvane-app://app/api')

it.each([
  ['/media/abc_1?w=64#top', '/media/abc_1?w=64'],
  ['/users/u1/avatar', '/users/u1/avatar'],
  ['/workspaces/w-1/logo', '/workspaces/w-1/logo'],
])('sends %s through the application', (path, kept) => {
  expect(normalized({ list: [{ logoUrl: API + path }] })).toEqual({
    list: [{ logoUrl: `quorvane-app://app/api${kept}` }],
  })
})

it.each([
  `${API}/media/a/b`,
  `${API}/media/a.png`,
  'https://ada:pw@api.example.com/media/a',
  'https://other.example.com/media/a',
  `See ${API}/media/a`,
  '/media/a',
])('leaves %s as it is', text => {
  expect(normalized(text)).toBe(text)
})

it('keeps every other value', () => {
  const record = JSON.parse('{"a":1,"b":null,"c":false,"__proto__":{"d":[2]}}')
  expect(JSON.stringify(normalized(record))).toBe(JSON.stringify(record))
  expect(normalizeDesktopMedia(`${API}/media/a`, 'nowhere', 'x')).toBe(`${API}/media/a`)
})
