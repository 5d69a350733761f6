// A project's document in the canvas: a sandboxed frame of the real window, fed through the loader page.
import fs from 'node:fs'
import { createRequire } from 'node:module'
import path from 'node:path'
import type { DesktopWindow } from '@quorvane/desktop-platform'
import { html, openTestApplication, type TestApplication } from '@quorvane/desktop-platform/testing'
import { buildWorkspaceCanvasDocument, checkpointDocumentsForScreens, WorkspaceStore } from '@quorvane/studio'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { guardWorkspaceFrameNavigation, registerWorkspaceProtocol } from './studio-scheme.ts'

let application: TestApplication
let window: DesktopWindow
let store: WorkspaceStore
/**
 * Ids of two projects: showDocument loads its frame from own, and other exists so that reading it
 * can be refused.
 */
let own: string
let other: string

/**
 * Writes straight into a project's folder and makes the parent folders first, so a nested name
 * such as fonts/inter.woff2 needs no setup. It reads store when called, so it works only after
 * beforeAll has assigned it.
 */
const put = (set: string, file: string, content: string | Buffer) => {
  fs.mkdirSync(path.dirname(path.join(store.workspacePath(set), file)), { recursive: true })
  fs.writeFileSync(path.join(store.workspacePath(set), file), content)
}

beforeAll(async () => {
  const none = () => new Response('none', { status: 404 })
  // The app page has to name quorvane-studio: as a frame source itself; without frame-src the
  // browser falls back to default-src, and 'self' doesn't cover another scheme.
  const policy = "default-src 'self' 'unsafe-inline'; frame-src quorvane-studio:"
  application = await openTestApplication({
    app: () => html('<p>app</p>', { 'content-security-policy': policy }),
    studio: none,
  })
  store = new WorkspaceStore(path.join(application.folder, 'studio'))
  own = store.createSet('Own', 'acme').id
  other = store.createSet('Other', 'acme').id
  await registerWorkspaceProtocol(application.platform.schemes, () => store)
  const font = createRequire(import.meta.url).resolve(
    '@fontsource-variable/inter/files/inter-latin-wght-normal.woff2',
  )
  // A real font file, because the first test waits for the status 'loaded', which a made-up file
  // wouldn't reach.
  put(own, 'fonts/inter.woff2', fs.readFileSync(font))
  // The width of 7 comes back as naturalWidth in the first test. The two data.json files below
  // differ, so an answer shows which project it came from.
  put(own, 'screens/dot.svg', '<svg xmlns="http://www.w3.org/2000/svg" width="7" height="9"/>')
  put(own, 'data.json', '"own"')
  put(other, 'data.json', '"other"')
  window = application.window('quorvaneBridgeRuntime.expose("desktop", { secret: "bridge" })')
  window.onSubFrameNavigation(attempt => guardWorkspaceFrameNavigation(attempt, () => store))
  await window.load('quorvane-app://app/index.html')
  // The frames are appended to document.body, so setup waits until the page has one.
  await window.runScript(
    `new Promise(done => document.body ? done() : addEventListener('load', () => done()))`,
  )
})
afterAll(() => application.close())

/** Shows a document as the canvas does and gives what its scripts post, also those of frames in it. */
const showDocument = (document: string) =>
  window.runScript<Record<string, unknown>>(`new Promise((done, fail) => {
    const frame = document.createElement('iframe')
    frame.sandbox = 'allow-scripts'
    frame.src = 'quorvane-studio://${own}/.quorvane/canvas-frame.html'
    addEventListener('message', function hear({ source, data }) {
      if (source === frame.contentWindow && data.type === 'quorvane:frame-ready')
        source.postMessage({ type: 'quorvane:frame-document', html: ${JSON.stringify(document).replaceAll('</', '<\\/')} }, '*')
      if (!data.found) return
      removeEventListener('message', hear)
      done(data.found)
    })
    document.body.append(frame)
    setTimeout(() => fail(new Error('The frame said nothing.')), 15000)
  })`)

/**
 * Puts a fragment into a page whose base is the project's screens folder: dot.svg then means
 * screens/dot.svg, and ../data.json means the file at the project's root.
 */
const show = (body: string) =>
  showDocument(
    buildWorkspaceCanvasDocument(
      `<html><head><base data-quorvane-workspace-base href="quorvane-studio://${own}/screens/"></head><body>${body}`,
    ),
  )

test('a document finds the pictures, fonts and data of its project', async () => {
  // The frame is sandboxed without allow-same-origin, where the browser's own localStorage throws
  // on access. Reading 'dark' back therefore needs a replacement inside the frame. The ?v=2 on the
  // picture must not keep its file from being found.
  expect(
    await show(`<style>@font-face { font-family: Own; src: url(../fonts/inter.woff2) } p { font-family: Own }</style>
      <p>text</p><img src="dot.svg?v=2"><script>
      onload = async () => {
        await document.fonts.ready
        parent.postMessage({ found: {
          width: document.images[0].naturalWidth,
          font: [...document.fonts].map(font => font.status),
          data: await fetch('../data.json').then(answer => answer.json(), String),
          remembered: (localStorage.mode = 'dark', localStorage.getItem('mode')),
        } }, '*')
      }</script>`),
  ).toEqual({ width: 7, font: ['loaded'], data: 'own', remembered: 'dark' })
})

test('icons are drawn from a file of symbols, also those that come later', async () => {
  // Each box is as wide as the number in its id, so the width from getBBox tells which symbol was
  // drawn: 5 for box5, 7 for box7.
  put(
    own,
    'icons.svg',
    `<svg xmlns="http://www.w3.org/2000/svg">${[5, 7].map(size => `<symbol id="box${size}"><path d="M0 0h${size}v${size}z"/></symbol>`).join('')}</svg>`,
  )
  // The three icons cover a relative href, an xlink:href from the root and one inside a shadow
  // root. drawn polls for up to 100 animation frames while some width is still 0. After the switch
  // to box7 the old width of 5 is no longer 0, so polling alone would return at once; the 200 ms
  // give the change time to show.
  expect(
    await show(`<svg><use href="../icons.svg#box5"></use><use xlink:href="/icons.svg#box5"></use></svg><div></div><script>
      const part = document.querySelector('div').attachShadow({ mode: 'open' })
      part.innerHTML = '<svg><use href="../icons.svg#box5"></use></svg>'
      const icons = [...document.querySelectorAll('use'), part.querySelector('use')]
      const widths = () => icons.map(icon => icon.getBBox().width)
      const drawn = async () => {
        for (let tries = 0; tries < 100 && widths().includes(0); tries++) await new Promise(requestAnimationFrame)
        return widths()
      }
      onload = async () => {
        const first = await drawn()
        icons[1].setAttributeNS('http://www.w3.org/1999/xlink', 'xlink:href', '../icons.svg#box7')
        await new Promise(done => setTimeout(done, 200))
        parent.postMessage({ found: { first, changed: await drawn() } }, '*')
      }</script>`),
  ).toEqual({ first: [5, 5, 5], changed: [5, 7, 5] })
})

test('a hostile document reaches no other project, no application and no network', async () => {
  // attempt turns an exception into 'refused'. Two probes fail without throwing: a missing
  // window.desktop is just undefined, and a blocked open returns null, so both throw by hand to be
  // counted the same way.
  const found = await show(`<script>
    const attempt = async work => { try { return String(await work()) } catch { return 'refused' } }
    const read = address => attempt(async () => (await fetch(address)).text())
    onload = async () => parent.postMessage({ found: {
      other: await read('quorvane-studio://${other}/data.json'),
      app: await read('quorvane-app://app/index.html'),
      network: await read('https://example.com'),
      bridge: await attempt(() => parent.desktop.secret),
      ownBridge: await attempt(() => { if (!window.desktop) throw 0; return 'found' }),
      top: await attempt(() => { top.location = 'https://example.com' }),
      opened: await attempt(() => { if (!open('about:blank')) throw 0; return 'open' }),
    } }, '*')</script>`)
  // A set drops duplicates, so it equals this one value only if all seven probes were refused; a
  // single success would add a second member.
  expect(new Set(Object.values(found))).toEqual(new Set(['refused']))
  // The outer page still shows its own text, so setting top.location didn't replace it.
  expect(await window.runScript('document.body.innerText.trim()')).toBe('app')
})

// The rows hold functions because the table is built while tests are collected, before beforeAll
// gives own and other their values.
test.each([
  ['moves its frame to another project', () => `location.href = 'quorvane-studio://${other}/data.json'`],
  ['reloads itself at its own address', () => `history.replaceState(null, '', '/'); location.reload()`],
  ['leaves for a page that isn’t there', () => `location.href = 'login.html'`],
])('a document that %s stays as it is', async (_, leave) => {
  // The report is sent 500 ms after the attempt to leave. A document that had been replaced would
  // lose its timer and never send it, and showDocument would then fail at its limit of 15 seconds.
  const found = await show(`<script>
    onload = () => {
      ${leave()}
      setTimeout(() => parent.postMessage({ found: { still: document.baseURI } }, '*'), 500)
    }</script>`)
  expect(found).toEqual({ still: `quorvane-studio://${own}/screens/` })
})

test('an imported application draws what its address names beside other screens, too', async () => {
  put(
    own,
    'index.html',
    '<!doctype html><html><head></head><body><script src="/app.js"></script></body></html>',
  )
  // Posts to top, since on a board the screen may sit in a frame of its own. showDocument checks
  // the sender only for the ready message and takes found from whichever frame sends it.
  put(own, 'app.js', `top.postMessage({ found: { place: location.pathname } }, '*')`)
  put(own, 'screens/Next.tsx', 'export default () => <p>Next</p>')
  // Both screens lie on one page, whose id makes the key board:both below. The first spans x 0 to
  // 400 and the second starts at 500, so they don't overlap.
  const place = { y: 0, width: 400, height: 300, page: { id: 'both', name: 'Both' } }
  const { pageDocuments } = await checkpointDocumentsForScreens({
    workspaceRoot: store.workspacePath(own),
    projectId: own,
    screens: [
      { ...place, id: 'index', name: 'index', sourcePath: 'index.html', x: 0 },
      { ...place, id: 'next', name: 'Next', sourcePath: 'screens/Next.tsx', x: 500 },
    ],
  })
  const page = buildWorkspaceCanvasDocument(pageDocuments!['board:both']!, null, own)
  // The script of index.html has to see the root as its address, as an application that picks its
  // view by path would need.
  expect(await showDocument(page)).toEqual({ place: '/' })
})
