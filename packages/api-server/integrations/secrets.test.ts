import { expect, it } from 'vitest'
import { seal, unseal } from './secrets.ts'

const KEY = 'ab'.repeat(32)
const sealed = seal(KEY, 'harbour', 'pässword')

it('opens for its own record, under its own key', () => {
  expect(unseal(KEY, 'harbour', sealed)).toBe('pässword')
  expect(seal(KEY, 'harbour', 'pässword')).not.toBe(sealed)
})

it.each([
  ['another record', KEY, 'marina', sealed],
  ['another key', 'cd'.repeat(32), 'harbour', sealed],
  ['a changed text', KEY, 'harbour', `${sealed.slice(0, -4)}AAAA`],
  ['half a text', KEY, 'harbour', sealed.slice(0, 12)],
])('stays closed for %s', (_what, key, owner, text) => {
  expect(() => unseal(key, owner, text)).toThrow('Enter them again')
})
