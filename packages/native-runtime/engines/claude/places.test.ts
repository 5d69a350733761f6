import { expect, it } from 'vitest'
import { below, within } from './places.ts'

it.each([
  ['/', '/home/ada/a\\b [1]', '//home/ada/a?b ?1?'],
  ['\\', 'C:\\Users\\Ada [1]', '//c/Users/Ada ?1?'],
  ['\\', '\\\\server\\share\\data', '///server/share/data'],
])('names places with %s to Claude Code: %s', (separator, place, pattern) => {
  expect(below('Read', place, separator)).toEqual([`Read(${pattern})`, `Read(${pattern}/**)`])
})

it('lets a folder be read by its own name alone', () => {
  expect(within('Read', 'C:\\Files [1]', '\\')).toBe('Read(//c/Files [1]/**)')
  expect(within('Read', '/files', '/')).toBe('Read(//files/**)')
})
