/*
 * Checks that a document's one marked base receives the studio address of its source's folder
 * while the text around it stays the same. The table cases surround or write that base in
 * different ways and compare whole documents, then go on to documents where the base or its
 * address is missing or doubled. The last test takes the folder address on its own.
 */
import { expect, test } from 'vitest'
import { protocolDirectory, projectionDocumentForCanvas as rewrite } from './marked-base.ts'

const HOME = 'quorvane-studio://set-7f3a/screens/'
/**
 * Look-alikes in scripts, the title and the comment carry this same default text, so a plain
 * search and replace would change them too and fail the comparison.
 */
const marked = (href = 'href="file:///tmp/a/screens/"') => `<base data-quorvane-workspace-base ${href}>`
const rewritten = marked(`href="${HOME}"`)

test.each([
  ['a head', (base: string) => `<!doctype html><head>${base}<title>A</title></head>`],
  ['a base without the mark', (base: string) => `<base href="/">${base}`],
  ['a look-alike in a script', (base: string) => `<script>'${marked()}'</SCRIPT >${base}`],
  ['a script that mentions another end', (base: string) => `<script></scripts>${marked()}</script/>${base}`],
  ['a look-alike in a title', (base: string) => `<title>${marked()}</title>${base}`],
  ['a look-alike in a comment', (base: string) => `<!-- ${marked()} --!>${base}`],
  ['a look-alike in an attribute', (base: string) => `<p title='${marked('')}'>${base}`],
  ['text with a "<"', (base: string) => `1 < 2 <= 3 ${base} <p`],
])('points the one marked base to its folder beside %s', (_, document) => {
  const once = rewrite(document(marked()), 'set-7f3a', 'screens/Home.tsx')
  expect(once).toBe(document(rewritten))
  // A second rewrite finds the address that the first one wrote and puts the same one in its
  // place.
  expect(rewrite(once, 'set-7f3a', 'screens/Home.tsx')).toBe(once)
})

test.each([
  ['<BASE HREF=/x/ DATA-QUORVANE-WORKSPACE-BASE>', `<BASE HREF=${HOME} DATA-QUORVANE-WORKSPACE-BASE>`],
  ["<base href = '' data-quorvane-workspace-base/>", `<base href = '${HOME}' data-quorvane-workspace-base/>`],
])('finds the base however it is written: %s', (document, expected) => {
  // Only the value is cut out, so quotes and letter case stay. In `href = ''` its start and end
  // coincide, and the address is inserted between the quotes.
  expect(rewrite(document, 'set-7f3a', 'screens/Home.tsx')).toBe(expected)
})

test.each([
  ['none', '<p>'],
  ['two', marked() + marked()],
  ['one with two addresses', marked('href="a" href="b"')],
  ['one without an address', marked('href')],
  ['one behind a script that never ends', `<script>${marked()}`],
])('refuses a document with %s', (_, document) => {
  expect(() => rewrite(document, 'set-7f3a', 'a.tsx')).toThrow(
    'Projection document must contain exactly one marked workspace base',
  )
})

test('writes folder addresses, and refuses paths that are no clean relative ones', () => {
  expect(protocolDirectory('set-7f3a', 'Landing.html')).toBe('quorvane-studio://set-7f3a/')
  // Folders are encoded one by one, which keeps the slashes between them; `encodeURIComponent`
  // leaves brackets and `!` alone.
  expect(protocolDirectory('set-7f3a', 'my designs/ü(1)!/a.tsx')).toBe(
    'quorvane-studio://set-7f3a/my%20designs/%C3%BC(1)!/',
  )
  expect(() => protocolDirectory('Set-1', 'a.tsx')).toThrow('Invalid workspace set id')
  for (const path of ['', '/a.tsx', '../a.tsx', 'a//b.tsx', 'a\\b.tsx'])
    expect(() => protocolDirectory('set-1', path)).toThrow('Invalid workspace projection source')
})
