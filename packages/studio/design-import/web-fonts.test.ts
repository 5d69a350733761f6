import { expect, test } from 'vitest'
import { buildImportedFontsCss, extractGoogleFontLinks } from './web-fonts.ts'

const SERVICE = 'https://fonts.googleapis.com'
const LINK = '<link rel="stylesheet" href="_imported/fonts.css"/>'

test.each([
  [
    `<link href="${SERVICE}/css2?family=Inter&amp;display=swap"><LINK href=${SERVICE}/css?family=Lora>`,
    LINK,
    [`${SERVICE}/css2?family=Inter&display=swap`, `${SERVICE}/css?family=Lora`],
  ],
  [`<link rel="preconnect" href="${SERVICE}"><link href="https://fonts.gstatic.com/" crossorigin>`, '', []],
  [
    `<link rel="icon"><link href="styles.css"><!-- <link href="${SERVICE}/css"> -->`,
    `<link rel="icon"><link href="styles.css"><!-- <link href="${SERVICE}/css"> -->`,
    [],
  ],
])('reads the font links of %s', (html, rewritten, cssUrls) => {
  expect(extractGoogleFontLinks(html)).toEqual({ html: rewritten, cssUrls })
})

const face = (family: string, url: string) =>
  `@font-face { font-family: ${family}; font-weight: 400; src: url(${url}) format('woff2'); }\n`
const ADDRESS = 'https://files.example/a'

/** Answers from the tables and counts what was asked. */
function fetcher(sheets: Record<string, string>, fonts: Record<string, Uint8Array> = {}) {
  const asked: string[] = []
  const answer = <T>(table: Record<string, T>, url: string) => {
    asked.push(url)
    const found = table[url]
    if (found === undefined) throw new Error('HTTP 404')
    return found
  }
  return {
    asked,
    text: async (url: string) => answer(sheets, url),
    binary: async (url: string) => ({ bytes: answer(fonts, url) }),
  }
}

test('embeds each latin face once, for all stylesheets', async () => {
  const source = fetcher(
    {
      one: `/* cyrillic */\n${face('A', `${ADDRESS}.cyrillic`)}/* latin-ext */\n${face('A', `${ADDRESS}.ttf`)}`,
      two: `${face('A', `${ADDRESS}.ttf`)}${face('B', `"${ADDRESS}"`)}`,
    },
    { [`${ADDRESS}.ttf`]: Buffer.from('ttf'), [ADDRESS]: Buffer.from('b') },
  )
  const { css, warnings } = await buildImportedFontsCss(['one', 'two', 'one'], source)
  expect(css).toBe(
    `/* latin-ext */\n${face('A', 'data:font/ttf;base64,dHRm')}\n${face('B', '"data:font/woff2;base64,Yg=="')}`,
  )
  expect(warnings).toEqual([])
  expect(source.asked).toEqual(['one', `${ADDRESS}.ttf`, 'two', ADDRESS])
})

const MIB = 1024 * 1024
test.each([
  ['a missing stylesheet', { gone: undefined }, {}, 'HTTP 404'],
  ['a huge stylesheet', { gone: 'é'.repeat(MIB / 2 + 1) }, {}, 'font stylesheet too large'],
  [
    'a huge font',
    { gone: face('A', ADDRESS) },
    { [ADDRESS]: new Uint8Array(8 * MIB + 1) },
    'font file too large',
  ],
])('%s leaves its pages with system fonts', async (_, sheets, fonts, reason) => {
  const source = fetcher({ ...(sheets as Record<string, string>), next: 'p{}' }, fonts)
  expect(await buildImportedFontsCss(['gone', 'next'], source)).toEqual({
    css: 'p{}',
    warnings: [`Could not inline fonts (gone): ${reason} — pages fall back to system fonts.`],
  })
})

test('stops at 8 MiB in all', async () => {
  const fonts = { [`${ADDRESS}1`]: new Uint8Array(4 * MIB), [`${ADDRESS}2`]: new Uint8Array(4 * MIB) }
  const source = fetcher(
    { one: face('A', `${ADDRESS}1`), two: face('B', `${ADDRESS}2`), three: 'p{}' },
    fonts,
  )
  const { css, warnings } = await buildImportedFontsCss(['one', 'two', 'three'], source)
  expect(css.length).toBeLessThan(6 * MIB)
  expect(warnings).toEqual(['Imported fonts exceed 8MB — later families were dropped (two).'])
  expect(source.asked).not.toContain('three')
})
