/*
 * Runs guarded snippets in a fresh vm context whose __quorvaneLoop throws after a thousand calls,
 * so an endless loop ends in an error that a test can expect. Other cases check that guarding
 * changes neither the result nor the line count of a script, nor page text outside inline scripts.
 */
import { runInNewContext } from 'node:vm'
import { expect, test } from 'vitest'
import { guardLoops, guardPageLoops } from './loop-guard.ts'

/** Runs a script whose every loop is ended after a thousand turns. */
function run(code: string) {
  let turns = 0
  const __quorvaneLoop = () => {
    if (++turns > 1000) throw new Error('never ends')
  }
  // The passed object serves as the global there, so the guard finds its function on globalThis;
  // an unguarded endless loop would hit the timeout instead and fail with another message.
  return runInNewContext(code, { __quorvaneLoop }, { timeout: 2000 })
}

test.each([
  'while (true);',
  'for (;;) {}',
  'do {} while (1)',
  'for (const a of [1]) while (a) a',
  'const all = function* () { while (true) yield 1 }; for (const one of all()) one',
  'outer: for (;;) { if (1) continue outer }',
])('%s comes to an end', code => expect(() => run(guardLoops(code, 'a.js'))).toThrow('never ends'))

test('a loop that ends does what it did, on the same lines', () => {
  const code =
    'let sum = 0\nfor (const n of [1, 2]) for (let i = 0; i < n; i++) sum += i + n\ndo sum++; while (sum < 9)\nsum'
  const guarded = guardLoops(code, 'a.ts')
  expect(run(guarded)).toBe(run(code))
  expect(guarded.split('\n')).toHaveLength(4)
})

test('of a page only the scripts are touched', () => {
  const page =
    '<p>for (;;) {}</p><script type="text/template">for (;;) {}</script><script src="a.js"></script>'
  expect(guardPageLoops(page)).toBe(page)
  expect(guardPageLoops(`${page}<script>for (;;) {}</script><p>End`)).toMatch(
    /<script>for \(;;\) \{[^}]+\}<\/script><p>End$/,
  )
})
