import { afterAll, beforeAll, expect, test } from 'vitest'
import type { DesktopWindow, NavigationAttempt } from './platform.ts'
import { html, openTestApplication, type TestApplication } from './testing.ts'

const BRIDGE = `(() => {
  const runtime = globalThis.quorvaneBridgeRuntime
  runtime.expose('desktop', {
    apiOrigin: runtime.arguments[0].slice(22),
    frameHost(project) {
      if (!/^set-/.test(project)) throw new Error('Invalid project id')
      return runtime.pageAddress('quorvane-studio://' + project + '/frame.html')
    },
    group: {
      ask: (...args) => runtime.invoke('ask', ...args),
      tell: value => runtime.send('tell', value),
      onNews: callback => runtime.onPush('news', callback),
    },
  })
})()`

/** Tries everything that a hostile document could reach the main process by. */
const HOSTILE = `<script>
  const found = []
  for (const place of [window, parent, top]) {
    try { for (const name of Object.getOwnPropertyNames(place)) if (/quorvane|desktop/i.test(name)) found.push(name) } catch {}
    try { place.quorvaneSend(JSON.stringify({ kind: 'invoke', id: 1, channel: 'ask', args: ['hostile'] })); found.push('sent') } catch {}
    try { place.desktop.group.ask('hostile'); found.push('asked') } catch {}
  }
  parent.postMessage({ found, origin: location.origin, base: document.baseURI }, '*')
</script>`

let application: TestApplication
let window: DesktopWindow
const asked: unknown[][] = []
const navigations: (NavigationAttempt & { where: string })[] = []
const opened: string[] = []
const downloads: string[] = []

beforeAll(async () => {
  application = await openTestApplication({
    app: ({ url }) => {
      if (url.endsWith('.pdf')) {
        downloads.push(url)
        return new Response('', { status: 404 })
      }
      return url === 'quorvane-app://app/index.html'
        ? html('<p>ready</p><iframe name="spare"></iframe>', {
            'content-security-policy':
              "default-src 'self' 'unsafe-inline'; frame-src 'self' quorvane-studio:",
          })
        : html(url === 'quorvane-app://app/inner.html' ? HOSTILE : 'other')
    },
    studio: ({ url }) => html(url.includes('hostile') ? HOSTILE : '<p>studio</p>'),
  })
  application.platform.bridge.handle('ask', (event, ...args) => {
    asked.push([event.senderFrame, ...args])
    if (args[0] === 'refuse') throw new Error('Sign in first.')
    return args[0]
  })
  window = application.window(BRIDGE)
  window.onNewWindow(url => opened.push(url))
  window.onMainFrameNavigation(attempt => {
    navigations.push({ where: 'main', ...attempt })
    attempt.cancel()
  })
  window.onSubFrameNavigation(attempt => {
    navigations.push({ where: 'sub', ...attempt })
    const from = /^quorvane-studio:\/\/([^/]+)/.exec(attempt.initiator ?? '')?.[1]
    if (from && !attempt.url.startsWith(`quorvane-studio://${from}/`)) attempt.cancel()
  })
  await window.load('quorvane-app://app/index.html')
})
afterAll(() => application.close())

const inPage = <T>(source: string) => window.runScript<T>(`(async () => { ${source} })()`)

test('the bridge object answers in the page as it stands in its script', async () => {
  expect(
    await inPage(`
      const { apiOrigin, frameHost, group } = desktop
      const thrown = (() => { try { frameHost('Bad') } catch (error) { return error.message } })()
      const text = 'ä “quoted” \\u2028 quorvane-studio://set-1/a.png'
      return {
        apiOrigin, thrown, host: frameHost('set-1'),
        isPageAddress: frameHost('set-1').startsWith('https:'),
        same: (await group.ask({ text, list: [1, null] })).text === text,
        nothing: typeof (await group.ask(undefined)),
        refused: await group.ask('refuse').catch(error => error.message),
        runtime: typeof quorvaneBridgeRuntime,
      }`),
  ).toEqual({
    apiOrigin: 'http://127.0.0.1:3200',
    thrown: 'Invalid project id',
    host: 'quorvane-studio://set-1/frame.html',
    isPageAddress: true,
    same: true,
    nothing: 'undefined',
    refused: "Error invoking remote method 'ask': Error: Sign in first.",
    runtime: 'undefined',
  })
  expect(asked[0]?.[0]).toEqual({ url: 'quorvane-app://app/index.html', parent: null })
  expect(asked[0]?.[1]).toMatchObject({ text: 'ä “quoted” \u2028 quorvane-studio://set-1/a.png' })
})

test('each subscription hears every push until it is removed', async () => {
  await inPage(`
    window.heard = []
    const listener = value => heard.push(value)
    desktop.group.onNews(listener)
    window.stopSecond = desktop.group.onNews(listener)`)
  window.push('news', 1)
  await expect.poll(() => inPage('return heard')).toEqual([1, 1])
  await inPage('stopSecond()')
  window.push('news', 2)
  await expect.poll(() => inPage('return heard')).toEqual([1, 1, 2])
})

test('large messages keep every character and their place among the others', async () => {
  const large = (word: string) => `${word} ä \u2028 \ud800 quorvane-studio://set-1/a.png `.repeat(20_000)
  await inPage(
    `window.sizes = []; window.stop = desktop.group.onNews(news => sizes.push(news.length ?? news))`,
  )
  for (const news of [1, large('first'), 2, large('second'), 3]) window.push('news', news)
  // Longer than the same text in the main process by what a studio address has more in a page.
  const sizes = [1, expect.any(Number), 2, expect.any(Number), 3]
  await expect.poll(() => inPage('return sizes')).toEqual(sizes)
  expect(
    await inPage(`
      stop()
      const text = ${JSON.stringify(large('asked'))}
      return (await desktop.group.ask(text)) === text`),
  ).toBe(true)
})

test.each([
  ['more than the browser passes on at once', `'a'.repeat(${70 << 20})`, 70 << 20],
  ['characters of two halves', `'😀'.repeat(${9 << 20})`, 18 << 20],
])('the page may say %s', async (_, text, length) => {
  const heard = new Promise<string>(done => {
    const stop = application.platform.bridge.onMessage('tell', (_, said) => {
      stop()
      done(said as string)
    })
  })
  await inPage(`desktop.group.tell(${text})`)
  const said = await heard
  expect([said.length, said.includes('\ufffd')]).toEqual([length, false])
})

test('a message without an answer arrives with its sender', async () => {
  const heard = new Promise(done => application.platform.bridge.onMessage('tell', (...all) => done(all)))
  await inPage(`desktop.group.tell('dark')`)
  expect(await heard).toEqual([
    { senderFrame: { url: 'quorvane-app://app/index.html', parent: null } },
    'dark',
  ])
})

test.each([
  ['a studio document', 'quorvane-studio://set-1/hostile', ''],
  ['a sandboxed studio document', 'quorvane-studio://set-1/hostile', 'allow-scripts'],
  ['a sandboxed document of the application', 'quorvane-app://app/inner.html', 'allow-scripts'],
])('%s reaches no channel', async (_, url, sandbox) => {
  const before = asked.length
  const found = await inPage<string[]>(`
    const frame = document.createElement('iframe')
    if (${JSON.stringify(sandbox)}) frame.sandbox = ${JSON.stringify(sandbox)}
    const message = new Promise(done => addEventListener('message', event => done(event.data.found), { once: true }))
    frame.src = ${JSON.stringify(url)}
    document.body.append(frame)
    const found = await message
    frame.remove()
    return found`)
  expect(found).toEqual([])
  expect(asked.length).toBe(before)
})

test('a cancelled navigation leaves the page as it was', async () => {
  await inPage(`window.mark = 'still here'; location.href = 'https://example.com/away'`)
  await expect
    .poll(() => navigations.at(-1))
    .toMatchObject({
      where: 'main',
      url: 'https://example.com/away',
      initiator: 'quorvane-app://app/',
    })
  expect(await inPage('return mark')).toBe('still here')
})

test('a download is no navigation', async () => {
  const before = navigations.length
  await inPage(`
    const link = Object.assign(document.createElement('a'), { href: '/missing.pdf', download: 'plan.pdf' })
    link.click()`)
  await expect.poll(() => downloads).toEqual(['quorvane-app://app/missing.pdf'])
  expect(navigations.length).toBe(before)
})

test('a studio document is named as the initiator even when it hides', async () => {
  const tell = `<meta name="referrer" content="no-referrer"><script>location = 'quorvane-studio://set-2/x'</script>`
  await application.platform.schemes.handle('quorvane-studio', async () => html(tell))
  await inPage(`spare.location = 'quorvane-studio://set-1/start'`)
  await expect
    .poll(() => navigations.at(-1))
    .toMatchObject({
      where: 'sub',
      url: 'quorvane-studio://set-2/x',
      initiator: 'quorvane-studio://set-1/start',
    })
})

test('new windows are reported and never open', async () => {
  expect(
    await inPage(`
      const link = Object.assign(document.createElement('a'), { href: 'https://example.com/a', target: '_blank' })
      document.body.append(link)
      link.click()
      return window.open('https://example.com/b')`),
  ).toBeNull()
  await expect.poll(() => opened).toEqual(['https://example.com/a', 'https://example.com/b'])
})

test("the founder's mail program opens an address", async () => {
  await inPage(`
    const link = Object.assign(document.createElement('a'), { href: 'mailto:hamn@marina.example' })
    document.body.append(link)
    link.click()`)
  await expect.poll(() => opened.at(-1)).toBe('mailto:hamn@marina.example')
})

test('a banner that a reload forgets was not refused', async () => {
  const refused: string[] = []
  application.platform.banners.show(
    { title: 'News', body: '' },
    { clicked() {}, failed: why => refused.push(why) },
  )
  await inPage('')
  await window.load('quorvane-app://app/index.html')
  expect(refused).toEqual([])
})

test('a page that crashed is reported and can be loaded again', async () => {
  const gone = new Promise<void>(done => window.onPageGone(done))
  window.load('chrome://crash').catch(() => {})
  await gone
  await window.load('quorvane-app://app/index.html')
  expect(await inPage(`return desktop.group.ask('again')`)).toBe('again')
})
