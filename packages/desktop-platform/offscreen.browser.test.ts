import { execFileSync } from 'node:child_process'
import sharp from 'sharp'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { OffscreenOptions, OffscreenPage } from './platform.ts'
import { html, openTestApplication, type TestApplication } from './testing.ts'

const URL = 'quorvane-studio://preview-1/screens/document.html'
const PICTURE = '<svg xmlns="http://www.w3.org/2000/svg" width="7" height="9"/>'

let application: TestApplication
beforeAll(async () => {
  application = await openTestApplication({ app: () => html('app'), studio: () => html('studio') })
})
afterAll(() => application.close())

const timeoutMs = 15_000
async function open(options: Partial<OffscreenOptions> = {}): Promise<OffscreenPage> {
  return application.platform.offscreen.open({
    width: 390,
    height: 600,
    scale: 2,
    onRequest: async () => 'block',
    ...options,
  })
}
const sizeOf = (png: Uint8Array) => {
  const bytes = Buffer.from(png)
  return [bytes.readUInt32BE(16), bytes.readUInt32BE(20)]
}

test('a page reads what it is given, reports what it is refused, and draws at its scale', async () => {
  const asked: string[] = []
  const page = await open({
    async onRequest({ url, kind }) {
      asked.push(`${kind} ${url}`)
      return url.endsWith('a.svg')
        ? new Response(PICTURE, { headers: { 'content-type': 'image/svg+xml' } })
        : 'block'
    },
  })
  const failed: object[] = []
  const said: string[] = []
  page.onRequestFailed(request => failed.push(request))
  page.onConsole(({ level, message }) => said.push(`${level} ${message}`))
  await page.load(
    `<meta http-equiv="Content-Security-Policy" content="script-src 'unsafe-inline'">
     <base href="quorvane-studio://preview-1/assets/"><img src="a.svg"><img src="https://example.com/b.png">
     <img src="data:image/svg+xml,${encodeURIComponent(PICTURE)}"><div style="height:900px"></div>
     <script src="refused.js"></script><script>console.warn('careful', 3); setTimeout(() => { throw new Error('late') })</script>`,
    { url: URL, timeoutMs },
  )
  expect(
    await page.evaluate(`[innerWidth, devicePixelRatio, document.images[0].naturalWidth, location.href]`, {
      timeoutMs,
    }),
  ).toEqual([390, 2, 7, URL])
  expect(asked.sort()).toEqual([
    'image https://example.com/b.png',
    'image quorvane-studio://preview-1/assets/a.svg',
  ])
  expect(failed).toContainEqual({ url: 'https://example.com/b.png', kind: 'image', blocked: true })
  expect(failed).toContainEqual({
    url: 'quorvane-studio://preview-1/assets/refused.js',
    kind: 'script',
    blocked: true,
  })
  expect(said).toContain('warning careful 3')
  await expect.poll(() => said.find(line => line.startsWith('error Uncaught Error: late'))).toBeTruthy()
  expect(sizeOf(await page.capture({ timeoutMs }))).toEqual([780, 1200])
  expect(sizeOf(await page.capture({ timeoutMs, fullPage: true }))[1]).toBeGreaterThan(1800)
  expect(sizeOf(await page.capture({ timeoutMs, clip: { x: 10, y: 10, width: 50, height: 40 } }))).toEqual([
    100, 80,
  ])
  await page.setColorMode('dark')
  expect(await page.evaluate(`matchMedia('(prefers-color-scheme: dark)').matches`, { timeoutMs })).toBe(true)
  await page.close()
})

test('a page does not notice that it is drawn beyond its window', async () => {
  const page = await open()
  const queries = ['(min-width: 390px)', '(max-height: 600px)', '(hover: hover)', '(pointer: fine)']
  await page.load(
    `<meta name="viewport" content="width=device-width"><style>
       body { margin: 0 } div { height: 900px; margin-left: -390px; background: #f00 }
       @media (min-width: 390px) { div { margin-left: 0; transition: margin 5s } }
     </style><div></div><script>
       window.noticed = []
       for (const query of ${JSON.stringify(queries)}) matchMedia(query).onchange = () => noticed.push(query)
       new ResizeObserver(() => noticed.push(document.body.clientWidth)).observe(document.body)
     </script>`,
    { url: URL, timeoutMs },
  )
  const picture = sharp(await page.capture({ timeoutMs, fullPage: true }))
  const { dominant } = await picture.stats()
  expect(dominant.r).toBeGreaterThan(200)
  expect(await page.evaluate('[...new Set(noticed)]', { timeoutMs })).toEqual([390])
  expect(await page.evaluate('document.head.children.length', { timeoutMs })).toBe(2)
  await page.close()
})

test('a loaded page stays where it is', async () => {
  const page = await open({ onRequest: async () => html('elsewhere') })
  await page.load(`<a href="other.html">go</a><p>here`, { url: URL, timeoutMs })
  for (const way of [
    `document.links[0].click()`,
    `location.href = 'https://example.com/'`,
    `location.href = 'about:blank'`,
    `location.href = URL.createObjectURL(new Blob(['gone'], { type: 'text/html' }))`,
    `location.reload()`,
    `window.open('https://example.com/') && 0`,
  ]) {
    await page.evaluate(`void (${way})`, { timeoutMs })
    await page.evaluate(`new Promise(done => setTimeout(done, 150))`, { timeoutMs }).catch(() => {})
    expect(await page.evaluate(`document.body.innerText + location.href`, { timeoutMs }), way).toContain(
      `here${URL}`,
    )
  }
  await page.close()
})

test('pages share nothing', async () => {
  const [one, two] = await Promise.all([open(), open()])
  await Promise.all([one, two].map(page => page.load('<p>', { url: URL, timeoutMs })))
  await one.evaluate(`localStorage.setItem('a', '1')`, { timeoutMs })
  expect(await two.evaluate(`localStorage.getItem('a')`, { timeoutMs })).toBeNull()
  await Promise.all([one.close(), two.close()])
})

test('a document of many megabytes loads', async () => {
  const page = await open()
  await page.load(`<script type="text/plain">${'x'.repeat(12_000_000)}</script>`, {
    url: URL,
    timeoutMs: 55_000,
  })
  expect(await page.evaluate(`document.scripts[0].text.length`, { timeoutMs })).toBeGreaterThanOrEqual(
    12_000_000,
  )
  await page.close()
})

test('an endless loop holds up neither the caller nor the machine', async () => {
  const abort = new AbortController()
  const [page, other] = await Promise.all([open({ signal: abort.signal }), open()])
  await page.load('<p>', { url: URL, timeoutMs })
  await expect(page.evaluate('for (;;) {}', { timeoutMs: 300 })).rejects.toThrow(
    'The page took too long to answer.',
  )
  const busy = () =>
    execFileSync('ps', ['-eo', 'args'], { encoding: 'utf8' })
      .split('\n')
      .filter(line => line.includes(application.folder) && line.includes('--type=renderer'))
  const before = busy().length
  abort.abort()
  await page.close()
  await expect.poll(() => busy().length).toBeLessThan(before)
  await other.load('<p>fine', { url: URL, timeoutMs })
  expect(await other.evaluate('document.body.innerText', { timeoutMs })).toBe('fine')
  await other.close()
})
