/*
 * Runs the design-check script in a real Chromium page and compares its findings with small pages
 * built for the purpose. Everything goes through check(), which loads the HTML, evaluates the
 * script and makes sure the markup was left untouched. One table holds faults with their exact
 * messages, a second holds pages that must yield nothing, and the last test covers the inventory
 * and the limits. All tests share one page, so they depend on each call replacing its content and
 * viewport.
 */
import type { Page } from 'playwright-core'
import { beforeAll, describe, expect, test } from 'vitest'
import { useChromium } from '../testing/chromium.ts'
import { type DesignCheckOptions, type DesignChecks, designChecksScript } from './design-checks.ts'

/**
 * useChromium gives back a function; it is called inside the hook below, not while the module
 * loads.
 */
const browser = useChromium()
let page: Page
beforeAll(async () => {
  page = await browser().newPage()
})

/**
 * Without options the page is 390px wide and counts as touch, as does any width up to 500. Options
 * are spread last, so a test can override each derived value.
 */
async function check(html: string, options: Partial<DesignCheckOptions> = {}) {
  const viewportWidth = options.viewportWidth ?? 390
  await page.setViewportSize({ width: viewportWidth, height: 800 })
  // The zero margin and the 16px/1.5 font are part of the expected results: messages quote
  // 16px/400, and the widths reached are counted from the left edge.
  await page.setContent(`<!doctype html><style>body { margin: 0; font: 16px/1.5 sans-serif }</style>${html}`)
  const before = await page.content()
  const checks = await page.evaluate<DesignChecks>(
    designChecksScript({ viewportWidth, touch: viewportWidth <= 500, darkModeCheck: false, ...options }),
  )
  // The check may try things on the page, such as another theme, but has to put the markup back
  // exactly.
  expect(await page.content()).toBe(before)
  return checks
}

/**
 * Padding and border are removed so that the width and height in the style are the whole target.
 */
const button = (style: string) => `<button style="padding: 0; border: 0; ${style}">Go</button>`
const labels = (second: string) => `<div style="position: relative; height: 80px; background: #fff">
  <p style="position: absolute; top: 0; margin: 0">First label</p>${second}</div>`
/**
 * Lines are 24px high (16 × 1.5), so at 6px from the top the two labels share 18px. The second
 * table rewrites this string by its first 'position' and its '6px', moving the label to 20px,
 * where an overlap of 4px still counts as touching.
 */
const second = '<p style="position: absolute; top: 6px; margin: 0">Second label</p>'
/**
 * Colours read straight after a theme switch would still be those of the old theme, because of the
 * transitions. The paragraph's !important also beats an ordinary rule that would turn them off.
 */
const switching = `<style>:root { --ink: #222; --paper: #fff } [data-theme=dark] { --ink: #eee; --paper: #111 }
  body { color: var(--ink); background: var(--paper); transition: color .3s, background-color .3s }
  p { transition: color 1s !important }</style><p>Text</p>`
const rows = (count: number, row: string) => Array.from({ length: count }, () => row).join('')

describe('a seeded fault', () => {
  // Sizes are rounded for the message only: 23.4px is reported as 23. Four bars that are too wide
  // yield three findings while truncated stays false. Large bold text at 18.7px is held to 3:1,
  // smaller text to 4.5:1.
  const faults: [name: string, html: string, options: Partial<DesignCheckOptions>, findings: string[]][] = [
    [
      'a tiny button',
      button('width: 20px; height: 20px'),
      {},
      ['blocking hit-target button "Go" 20x20px; the minimum is 24x24 and 44x44 is expected here'],
    ],
    [
      'a tiny button under a pointer',
      button('width: 20px; height: 23.4px'),
      { viewportWidth: 1440 },
      ['blocking hit-target button "Go" 20x23px; the minimum is 24x24 and 24x24 is expected here'],
    ],
    [
      'a small touch target',
      button('width: 30px; height: 60px'),
      {},
      ['advisory hit-target button "Go" 30x60px; touch targets should be at least 44x44'],
    ],
    [
      'pale text',
      '<p id="a" class="b c d e" style="color: #787878">Pale  text</p>',
      {},
      ['blocking text-contrast p#a.b.c.d "Pale text" 4.42:1 for #787878 on #ffffff at 16px/400; needs 4.5:1'],
    ],
    [
      'half-transparent text on a tinted card',
      `<div style="background: #eef"><p style="color: rgb(0 0 0 / 50%)">Tinted</p></div>`,
      {},
      ['blocking text-contrast p "Tinted" 3.87:1 for #777780 on #eeeeff at 16px/400; needs 4.5:1'],
    ],
    [
      'dark text on the ground of a dark page',
      '<style>:root { color-scheme: dark }</style><p style="color: #333">Text</p>',
      {},
      ['blocking text-contrast p "Text" 1.48:1 for #333333 on #121212 at 16px/400; needs 4.5:1'],
    ],
    [
      'pale large text',
      '<h1 style="color: #aaa; font: 700 18.7px serif">Large</h1>',
      {},
      ['blocking text-contrast h1 "Large" 2.32:1 for #aaaaaa on #ffffff at 18.7px/700; needs 3:1'],
    ],
    [
      'a pale placeholder',
      '<style>::placeholder { color: #ccc }</style><input style="height: 44px" placeholder="Name">',
      {},
      ['blocking text-contrast input "Name" placeholder 1.61:1 for #cccccc on #ffffff; needs 4.5:1'],
    ],
    [
      'cut text',
      '<p style="width: 100px; overflow: hidden; white-space: nowrap">A long line that is cut in the middle</p>',
      {},
      [
        expect.stringMatching(
          /^advisory clipped-text p "A long.*" content is 2\d\dpx wide inside a 100px box with no ellipsis$/,
        ),
      ],
    ],
    [
      'too wide',
      rows(4, '<div class="wide" style="width: 500px; height: 9px"></div>'),
      {},
      rows(3, '1')
        .split('')
        .map(
          () =>
            'blocking horizontal-overflow div.wide "" reaches 500px in a 390px viewport; the page is 500px wide',
        ),
    ],
    [
      'too wide beyond the view',
      '<div style="position: absolute; left: 400px; width: 100px; height: 9px"></div>',
      {},
      ['blocking horizontal-overflow html "" the page is 500px wide in a 390px viewport'],
    ],
    [
      'labels on each other',
      labels(second),
      {},
      ['blocking overlapping-text p "First label" overlaps p "Second label" on the same surface'],
    ],
    [
      'no dark mode',
      '<p style="color: #222">Text</p>',
      { darkModeCheck: true },
      ['blocking dark-mode html "" Dark mode renders identically to light mode'],
    ],
  ]
  test.each(faults)('%s', async (_, html, options, expected) => {
    const { findings, counts, truncated } = await check(html, options)
    // Each finding is flattened to one line, so severity, rule, element, wording and order are all
    // compared at once.
    expect(
      findings.map(
        ({ severity, rule, selector, text, detail }) => `${severity} ${rule} ${selector} "${text}" ${detail}`,
      ),
    ).toEqual(expected)
    // The two counts must add up to the listed findings, which shows that none was dropped.
    expect([counts.blocking + counts.advisory, truncated]).toEqual([expected.length, false])
  })
})

// Near misses of the faults above. #777 falls just short of 4.5:1 on white and is still accepted,
// and a background that cannot be read, whether gradient or oklch, leaves its text unjudged.
test.each<[name: string, html: string, options?: Partial<DesignCheckOptions>]>([
  ['a roomy button', button('width: 44px; height: 44px')],
  ['a small button under a pointer', button('width: 30px; height: 30px'), { viewportWidth: 1440 }],
  [
    'disabled and hidden controls',
    `<button disabled style="color: #222">a</button><a href="#" aria-disabled="true">b</a>
    <button style="opacity: 0.04">c</button><a href="#" style="position: absolute; top: -99px">d</a>`,
  ],
  [
    'a field in its frame',
    `<div style="border: 1px solid #888; padding: 12px"><span><input style="border: 0; width: 200px; height: 20px"></span></div>`,
  ],
  ['light text on the ground of a dark page', '<style>:root { color-scheme: dark }</style><p>Text</p>'],
  ['grey within the tolerance', '<p style="color: #777">Grey</p>'],
  ['grey large text', '<p style="color: #949494; font-size: 24px">Large</p>'],
  [
    'text on a gradient',
    '<div style="background: linear-gradient(#fff, #eee)"><p style="color: #eee">On a picture</p></div>',
  ],
  [
    'a colour that no one can read',
    '<div style="background: oklch(0.9 0.1 200)"><p style="color: #eee">Text</p></div>',
  ],
  [
    'an ellipsis',
    '<p style="width: 90px; overflow: hidden; white-space: nowrap; text-overflow: ellipsis">A long line that is cut</p>',
  ],
  [
    'a scrolling row',
    '<div style="overflow-x: auto"><div style="width: 900px; height: 40px">Row</div></div>',
  ],
  ['labels on separate cards', labels(second.replace('position', 'background: #fff; position'))],
  ['labels that touch', labels(second.replace('6px', '20px'))],
  ['a label around its own part', '<p>Part <b>of a whole</b></p>'],
  ['a dark mode with transitions', switching, { darkModeCheck: true }],
  [
    'a dark page with a light mode',
    `<script>document.documentElement.dataset.theme = 'dark'</script>${switching}`,
    { darkModeCheck: true },
  ],
])('nothing on %s', async (_, html, options) => {
  expect((await check(html, options)).findings).toEqual([])
})

test('the page is counted and bounded', async () => {
  const pale = '<p style="color: #ccc; font-family: \'Open Sans\', serif; margin: 0">x</p>'
  // Thirteen pale paragraphs are one more than the twelve findings told per rule, so blocking
  // stops at 12 and truncated is set. The bold text raises the text count to 14.
  const many = await check(`${rows(13, pale)}<b style="background: rgb(0 0 255 / .5)">bold</b>`)
  expect(many).toMatchObject({ counts: { text: 14, interactive: 0, blocking: 12 }, truncated: true })
  // Only the first family of each font list is recorded, without quotes. The half-transparent blue
  // is listed without its opacity, and weight 700 comes from the b element's default style.
  expect(many.inventory).toEqual({
    fontFamilies: ['Open Sans', 'sans-serif'],
    fontSizes: [16],
    fontWeights: [400, 700],
    textColors: ['#000000', '#cccccc'],
    surfaceColors: ['#0000ff'],
  })
  // One element above the 1500 that LIMITS.reader names; the next line does the same for its 400
  // compared texts. Neither needs a finding to count as truncated.
  expect((await check(rows(1501, '<i></i>'))).truncated).toBe(true)
  expect((await check(rows(401, '<p style="margin: 0">x</p>'))).truncated).toBe(true)
})
