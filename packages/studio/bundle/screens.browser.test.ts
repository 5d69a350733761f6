// Real screen sources of many kinds, bundled and opened as files: each must show what its source says.
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { pathToFileURL } from 'node:url'
import { afterAll, expect, test } from 'vitest'
import { presentDeviceDocument } from '../chrome/device-document.ts'
import { useChromium } from '../testing/chromium.ts'
import { bundleWorkspaceEntry } from './bundle-workspace-entry.ts'

const PROJECT = path.join(import.meta.dirname, '../fixtures/screens')
/**
 * window-size.tsx is expected to print these very numbers, so both have to change together.
 */
const PHONE = { width: 390, height: 844 }
const browser = useChromium()
const folder = mkdtempSync(path.join(tmpdir(), 'quorvane-screens-'))
afterAll(() => rmSync(folder, { recursive: true, force: true }))

let opened = 0
/**
 * Bundles a screen, puts it into the device document and opens it from the disk in a page of its
 * own. A source that can't be bundled rejects here. The caller closes the page.
 */
async function open(source: string, device: unknown = { platform: 'none' }) {
  const page = await browser().newPage({ viewport: PHONE })
  // Collects uncaught script errors and the addresses of failed requests. The listeners are
  // attached before goto, or faults during loading would be missed. The array goes on filling
  // after open has returned, so tests can poll it.
  const faults: string[] = []
  page.on('pageerror', error => faults.push(error.message))
  page.on('requestfailed', request => faults.push(request.url()))
  const { document } = await bundleWorkspaceEntry({ workspaceRoot: PROJECT, sourcePath: `screens/${source}` })
  // Some are open twice at a time.
  const file = path.join(folder, `${++opened}-${source}.html`)
  writeFileSync(file, presentDeviceDocument(document, device, PHONE))
  await page.goto(pathToFileURL(file).href)
  return { page, faults }
}

/**
 * Matched against the visible text of the body. Elements end up on separate lines there, hence the
 * \s+ between neighbours and [\s\S]* across longer stretches. An empty pattern such as that of
 * icons.tsx says that no text shows; for those screens the checks for faults and images carry the
 * test.
 */
const SHOWS: Record<string, RegExp> = {
  'arabic.tsx': /مرحبا بالعالم/,
  'boundary.tsx': /Still here\s+Caught: the widget broke/,
  'calendar.tsx': /December 2026[\s\S]*31/,
  'canvas-chart.tsx': /Three rings/,
  'chat.tsx': /Bringing dessert 🍰/,
  'checkout.tsx': /Total\s+£19.80/,
  'css-module.tsx': /own class names/,
  'dialog.tsx': /Behind the dialog\s+Delete the draft\?/,
  'effects.tsx': /Filtered/,
  'email.html': /Your receipt/,
  'empty.tsx': /^$/,
  'from-globals.jsx': /Written for page globals: 3/,
  'home.tsx': /Effects ran, total 9158/,
  'icons.tsx': /^$/,
  'inbox.tsx': /Message number 300/,
  'kanban.tsx': /Done 3/,
  'landing.html': /Coffee by the water[\s\S]*Scripted 2/,
  'lazy.tsx': /December 2026/,
  'login.tsx': /Enter an e-mail address\./,
  'map.tsx': /Bakery, 400 m/,
  'night.tsx': /Dark in the dark/,
  'orders.tsx': /#1053\s+Alan Turing/,
  'plain.js': /No markup syntax at all/,
  'player.tsx': /Golden Hour/,
  'pricing.htm': /Team £29/,
  'profile.tsx': /Ada Lovelace/,
  'required.jsx': /Required runtime, 3 stars/,
  'report.tsx': /Revenue by month/,
  'responsive.tsx': /Four/,
  'self-mounted-globals.jsx': /Class component, global runtime/,
  'self-mounted.tsx': /Mounted itself/,
  'settings-dark.tsx': /Settings \(dark\)/,
  'settings.tsx': /ada@example\.com[\s\S]*On/,
  'tokens.tsx': /with fallbacks/,
  'tricky-text.tsx': /<\/script><h1>out<\/h1>[\s\S]*<!--<script>[\s\S]*end of list/,
  'typed.ts': /Plain TypeScript/,
  'typography.tsx': /Hamburgefonstiv/,
  'window-size.tsx': /390 × 844/,
}

/**
 * Some of these are refused by the bundler, others build and then throw in the page, such as
 * crash.tsx; one pattern serves either way. The one for broken-export.tsx also requires a
 * placeholder where the project's folder would stand in the message.
 */
const FAILS: Record<string, RegExp> = {
  'broken-babel.html': /Write the screen as a \.tsx file/,
  'broken-export.tsx':
    /No matching export in "<workspace>\/screens\/broken-export\.tsx" for import "default"/,
  'broken-icon.tsx': /No matching export .* "NoSuchIcon"/,
  'broken-import.tsx': /Cannot resolve Studio module: \.\/missing-chart/,
  'broken-package.tsx': /outside the Studio module policy/,
  'broken-syntax.tsx': /Unexpected closing "div" tag/,
  'crash-on-load.tsx': /reading 'title'/,
  'crash.tsx': /reading 'name'/,
}

test('every source of the folder is expected to show or to fail', () => {
  const sources = readdirSync(path.join(PROJECT, 'screens')).filter(name => !name.endsWith('.css'))
  // A new source without a line in either table fails here, and so does a line whose source is
  // gone.
  expect(sources.sort()).toEqual([...Object.keys(SHOWS), ...Object.keys(FAILS)].sort())
})

// These tests run side by side, so each uses the expect of its own context, which ties an
// assertion to the right test.
test.concurrent.for(Object.entries(SHOWS))('%s shows its text', async ([source, text], { expect }) => {
  const { page, faults } = await open(source)
  // Polled, since effects and lazily loaded parts draw after the page has loaded.
  await expect.poll(() => page.innerText('body')).toMatch(text)
  expect(faults).toEqual([])
  // An image that couldn't be loaded or decoded has a natural width of 0.
  expect(await page.evaluate('[...document.images].filter(image => !image.naturalWidth).length')).toBe(0)
  await page.close()
})

test.concurrent.for(Object.entries(FAILS))('%s says what is wrong', async ([source, fault], { expect }) => {
  // Both ends give one text: the joined faults of the opened page, or the message of the rejected
  // bundle. The second handler doesn't catch failures of the first, so a screen that opens without
  // any fault fails the test at the poll.
  const outcome = await open(source).then(
    async ({ page, faults }) => {
      await expect.poll(() => faults.length).toBeGreaterThan(0)
      await page.close()
      return faults.join()
    },
    (error: Error) => error.message,
  )
  expect(outcome).toMatch(fault)
})

test('links, forms and new windows lead nowhere', async () => {
  const { page } = await open('landing.html')
  const address = page.url()
  await page.click('text=Shop')
  await page.click('text=Our story')
  // A browser answers null when it opens no window.
  expect(await page.evaluate('window.open("https://example.com")')).toBeNull()
  expect(page.url()).toBe(address)
  await page.close()
})

test('the home indicator below a short dark page is light', async () => {
  const { page } = await open('night.tsx', { platform: 'ios' })
  await page.emulateMedia({ colorScheme: 'dark' })
  // One pixel wider than PHONE, so the page also goes through a resize after the change of colour
  // scheme.
  await page.setViewportSize({ width: 391, height: 844 })
  // Evaluated as text inside the page. It reaches the element through shadowRoot, which has to be
  // an open one.
  const home = "document.querySelector('studio-device-chrome').shadowRoot.getElementById('home')"
  await expect.poll(() => page.evaluate(`getComputedStyle(${home}).color`)).toBe('rgb(255, 255, 255)')
  await page.close()
})

// Each row holds the source, the device, the expected colour of the clock and its expected filter.
// White text over effects.tsx needs a shadow as well, while over canvas-chart.tsx the colour
// follows the device: white for android, dark for ios with a light appearance.
test.concurrent.for<
  [source: string, device: { platform: string; appearance?: string; time?: string }, string, string | RegExp]
>([
  ['inbox.tsx', { platform: 'ios' }, 'rgb(22, 22, 22)', 'none'],
  ['canvas-chart.tsx', { platform: 'android' }, 'rgb(255, 255, 255)', 'none'],
  ['effects.tsx', { platform: 'ios' }, 'rgb(255, 255, 255)', /drop-shadow/],
  ['canvas-chart.tsx', { platform: 'ios', appearance: 'light', time: '7:05' }, 'rgb(22, 22, 22)', 'none'],
])('the clock over %s in %o is readable', async ([source, device, color, filter], { expect }) => {
  const { page } = await open(source, device)
  const clock = "document.querySelector('studio-device-chrome').shadowRoot.getElementById('time')"
  const style = (name: string) => page.evaluate(`getComputedStyle(${clock}).${name}`)
  await expect.poll(() => style('color')).toBe(color)
  expect(await style('filter')).toMatch(filter)
  // A device without a time shows 9:41; the last row sets 7:05.
  expect(await page.evaluate(`${clock}.textContent`)).toBe(device.time ?? '9:41')
  await page.close()
})
