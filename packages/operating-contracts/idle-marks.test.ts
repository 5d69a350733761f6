import { expect, it } from 'vitest'
import { withoutIdleMarks } from './idle-marks.ts'

it.each([
  ['Call \u202d+45 12 34\u202c 😀\ufe0f', 'Call +45 12 34 😀\ufe0f'],
  ['\u2068Ida\u2069, \u200e12', 'Ida, 12'],
  // These would read in another order without them.
  ['עידה \u202d+45 12\u202c', 'עידה \u202a+45 12\u202c'],
  ['Ida\u202eerø', 'Ida\u202eerø'],
  ['\u202dעידה\u202c', '\u202dעידה\u202c'],
])('takes only what changes nothing out of %j', (text, plain) => {
  expect(withoutIdleMarks(text)).toBe(plain)
})
