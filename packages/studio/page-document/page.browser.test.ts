// A page document as the canvas shows it: in a frame, spoken to by messages.
import type { CanvasToPageMessage, PageToCanvasMessage } from '@shared/page-bridge.ts'
import type { Frame, Page } from 'playwright-core'
import { afterEach, expect, test } from 'vitest'
import { build, hostModules } from '../bundle/bundler.ts'
import { readStudioHarness } from '../page-bridge/studio-harness.ts'
import { useChromium } from '../testing/chromium.ts'
import { workingTree } from '../testing/working-tree.ts'
import { composeCanvasPage } from './build-page-documents.ts'
import { bundlePageEntry, type PlacedScreen } from './bundle-page-entry.ts'

const browser = useChromium()
let page: Page
afterEach(() => page?.close())

interface Canvas {
  frame: Frame
  tell(message: CanvasToPageMessage | Record<string, unknown>): Promise<unknown>
  /** The messages of one type so far. */
  heard<Type extends PageToCanvasMessage['type']>(
    type: Type,
  ): Promise<Extract<PageToCanvasMessage, { type: Type }>[]>
}

async function onCanvas(document: string): Promise<Canvas> {
  page = await browser().newPage({ viewport: { width: 1000, height: 700 } })
  await page.setContent(
    `<body style="margin:0"><iframe sandbox="allow-scripts" style="border:0;width:1000px;height:700px"></iframe>`,
  )
  await page.evaluate('heard = []; addEventListener("message", event => heard.push(event.data))')
  await page.evaluate(`document.querySelector('iframe').srcdoc = ${JSON.stringify(document)}`)
  const frame = page.frames()[1]!
  const heard = async (type: string) =>
    (await page.evaluate<PageToCanvasMessage[]>('heard')).filter(message => message.type === type)
  await expect.poll(() => heard('quorvane:page-ready')).not.toHaveLength(0)
  return {
    frame,
    heard: heard as Canvas['heard'],
    tell: message => page.evaluate(`frames[0].postMessage(${JSON.stringify(message)}, '*')`),
  }
}

const SCREENS: Record<string, string> = {
  'plain.tsx': `import './plain.css'
    import { useState } from 'react'
    export default function Plain() {
      const [presses, press] = useState(0)
      return <main><button onClick={() => press(presses + 1)}>Pressed {presses} times</button><a href="#">Away</a>
        <p style={{ height: '50vh' }}>Half</p><div style={{ height: 3000 }} /></main>
    }`,
  'plain.css': `@font-face { font-family: F; src: local("x") }
    :root { --ink: rgb(1, 2, 3) } html { background: rgb(9, 9, 9) } body { color: var(--ink); min-height: 100vh }
    [data-theme="dark"] { --ink: rgb(250, 250, 250) } main { padding-top: 60px }`,
  'other.tsx': `import './other.css'
    export default () => <main>Other<i className="h-10vh" /></main>`,
  'other.css': `@font-face { font-family: F; src: local("x") } main { color: rgb(4, 5, 6) }
    @property --gap { syntax: '<length>'; inherits: false; initial-value: 7px }
    .h-10vh { display: block; height: 10vh; margin-top: var(--gap); grid-area: body }`,
  'late.tsx': `import { useEffect, useState } from 'react'
    export default function Late() {
      const [failed, fail] = useState(false)
      useEffect(() => { const wait = setTimeout(() => fail(true), 300); return () => clearTimeout(wait) }, [])
      if (failed) throw new Error('too late')
      return <p>Fine so far</p>
    }`,
  'form.tsx': `import { useActionState } from 'react'
    export default function Form() {
      const [name, send] = useActionState((before, data) => data.get('name'), 'nobody')
      return <form action={send}>
        <style>{\`output { display: block; height: \${name === 'Ada' ? 50 : 10}vh }\`}</style>
        <input name="name" defaultValue="Ada" /><button>Send</button><output ref={output => output?.scrollIntoView()}>{name}</output></form>
    }`,
  'missing.tsx': 'const parts = {}\nexport default () => <parts.Chart />',
  'loads.tsx': 'throw new Error("at once")\nexport default () => null',
}

async function screensPage(more: Partial<PlacedScreen> = {}) {
  const { document } = await bundlePageEntry({
    workspaceRoot: workingTree(SCREENS),
    stampSource: true,
    layout: { width: 4000, height: 900 },
    screens: ['plain', 'other', 'late', 'loads', 'missing', 'form'].map((id, place) => ({
      id,
      name: id,
      sourcePath: `${id}.tsx`,
      x: 20 + place * 420,
      y: 20,
      width: 400,
      height: 600,
      device: { platform: 'ios' },
      document: () => '',
      ...more,
    })),
  })
  const canvas = await onCanvas(document)
  // A busy machine draws its screens some time after the page is ready.
  const drawn = (id: string) => inScreen(canvas.frame, id, "screen.querySelector('main, form') !== null")
  for (const id of ['plain', 'other', 'form']) await expect.poll(() => drawn(id)).toBe(true)
  return canvas
}

/** Reads inside a screen's shadow root, where `screen` is its root element. */
const inScreen = (frame: Frame, id: string, expression: string) =>
  frame.evaluate(
    `(host => { const screen = host.shadowRoot.querySelector('.quorvane-screen'); return ${expression} })(document.querySelector('[data-quorvane-screen="${id}"]'))`,
  )

test('reports how each screen fared, and again when one fails later', async () => {
  const { heard } = await screensPage()
  const [first] = await heard('quorvane:page-ready')
  expect(first?.screens).toMatchObject({
    plain: { state: 'rendered' },
    other: { state: 'rendered' },
    loads: { state: 'error', message: 'at once' },
  })
  await expect
    .poll(async () => (await heard('quorvane:page-ready')).at(-1)?.screens.late)
    .toEqual({ state: 'error', message: 'too late' })
  await expect
    .poll(async () => (await heard('quorvane:page-ready')).at(-1)?.screens.missing)
    .toMatchObject({ message: expect.stringMatching(/^Element type is invalid/) })
})

test('a module that is its component shows as it does in a document of its own', async () => {
  const place = { x: 0, y: 0, width: 400, height: 600, document: () => '' }
  const { document } = await bundlePageEntry({
    workspaceRoot: workingTree({ 'a.jsx': 'module.exports = () => <p>Required</p>' }),
    layout: { width: 400, height: 600 },
    screens: [{ id: 'a', name: 'a', sourcePath: 'a.jsx', ...place }],
  })
  const { frame } = await onCanvas(document)
  await expect.poll(() => inScreen(frame, 'a', 'screen.textContent')).toBe('Required')
})

test('a long screen is shown whole, and "100vh" is its window and not its frame', async () => {
  const place = { y: 0, width: 400, height: 2000, windowHeight: 600 }
  const plain = (style: string) => () => `<!doctype html><html><head><style>${style}</style></head><body><h1>`
  const { document } = await bundlePageEntry({
    workspaceRoot: workingTree({ 'a.jsx': 'export default () => <h1 style={{ height: "100vh" }} />' }),
    layout: { width: 1200, height: 2000 },
    screens: [
      { id: 'a', sourcePath: 'a.jsx', document: () => '' },
      {
        id: 'b',
        sourcePath: 'b.html',
        document: plain('@media screen { h1 { height: calc(110dvh - 10vh) } }'),
      },
      { id: 'c', sourcePath: 'c.html', document: plain('html, body, h1 { height: 100% }') },
    ].map((screen, n) => ({ ...screen, ...place, name: screen.id, x: n * 400 })),
  })
  const { frame } = await onCanvas(document)
  await expect
    .poll(() => inScreen(frame, 'a', "[screen.querySelector('h1')?.offsetHeight, screen.offsetHeight]"))
    .toEqual([600, 2000])
  const heights = () =>
    Promise.all(frame.childFrames().map(own => own.evaluate("document.querySelector('h1')?.offsetHeight")))
  await expect.poll(heights).toEqual([600, 600])
})

test('styles written for a document dress their own screen and no other', async () => {
  const { frame, tell } = await screensPage()
  const color = (id: string) => inScreen(frame, id, "getComputedStyle(screen.querySelector('main')).color")
  expect([await color('plain'), await color('other')]).toEqual(['rgb(1, 2, 3)', 'rgb(4, 5, 6)'])
  expect(await inScreen(frame, 'plain', 'getComputedStyle(host).backgroundColor')).toBe('rgb(9, 9, 9)')
  expect(await inScreen(frame, 'plain', 'getComputedStyle(screen).minHeight')).toBe('600px')
  await expect.poll(() => inScreen(frame, 'plain', "screen.querySelector('p').offsetHeight")).toBe(300)
  expect(
    await frame.evaluate(
      "document.querySelector('[data-quorvane-fonts]').textContent.split('@font-face').length",
    ),
  ).toBe(2)
  const typed =
    "(({ height, marginTop, gridArea }) => [height, marginTop, gridArea])(getComputedStyle(screen.querySelector('i')))"
  expect(await inScreen(frame, 'other', typed)).toEqual(['60px', '7px', 'body'])
  const ink = (id: string) =>
    inScreen(frame, id, '[getComputedStyle(screen).color, getComputedStyle(host).backgroundColor]')
  const light = ['rgb(0, 0, 0)', 'rgb(255, 255, 255)']
  expect(await ink('form')).toEqual(light)
  await tell({ type: 'quorvane:theme', mode: 'dark' })
  await expect.poll(() => color('plain')).toBe('rgb(250, 250, 250)')
  // It has no dark design, so it keeps dark letters on its light ground.
  expect(await ink('form')).toEqual(light)
})

test('the theme reaches screens in frames too', async () => {
  const own = `<style>p { color: var(--ink, red) }</style><p>In a frame</p>
    <script>document.querySelector('p').title = localStorage.getItem('seen') ?? 'new here'</script>`
  const { document } = await bundlePageEntry({
    workspaceRoot: workingTree({ 'a.html': own }),
    layout: { width: 400, height: 600 },
    screens: [
      { id: 'a', name: 'a', sourcePath: 'a.html', x: 0, y: 0, width: 400, height: 600, document: () => own },
    ],
  })
  const theme =
    '<style data-quorvane-theme>:root{--ink:rgb(1,1,1)}[data-theme="dark"]{--ink:rgb(2,2,2)}</style></head>'
  const { tell } = await onCanvas(document.replace('</head>', theme))
  const color = () => page.frames()[2]!.evaluate("getComputedStyle(document.querySelector('p')).color")
  await expect.poll(color).toBe('rgb(1, 1, 1)')
  await tell({ type: 'quorvane:theme', mode: 'dark' })
  await expect.poll(color).toBe('rgb(2, 2, 2)')
  expect(await page.frames()[2]!.evaluate("document.querySelector('p').title")).toBe('new here')
})

test('a screen in a frame hands the canvas its zoom and its Escape', async () => {
  const own = '<p>In a frame</p>'
  const { document } = await bundlePageEntry({
    workspaceRoot: workingTree({ 'a.html': own }),
    layout: { width: 900, height: 600 },
    screens: [
      {
        id: 'a',
        name: 'a',
        sourcePath: 'a.html',
        x: 200,
        y: 100,
        width: 400,
        height: 400,
        document: () => own,
      },
    ],
  })
  const { tell, heard, frame } = await onCanvas(document)
  await tell({ type: 'quorvane:canvas-view', x: 0, y: 0, scale: 0.5 })
  await tell({ type: 'quorvane:activate', screenId: 'a' })
  await expect.poll(() => frame.evaluate("document.querySelector('[data-inert]')")).toBeNull()
  await page.mouse.click(150, 100)
  await page.keyboard.down('Control')
  await page.mouse.wheel(0, 10)
  await page.keyboard.up('Control')
  await expect
    .poll(() => heard('quorvane:canvas-wheel'))
    .toMatchObject([{ bridgeId: 'a', deltaY: 10, clientX: 150, clientY: 100, ctrlKey: true }])
  await page.keyboard.press('Escape')
  await expect.poll(() => heard('quorvane:canvas-escape')).toMatchObject([{ bridgeId: 'a' }])
})

test('a form is told of its submission, and a style that a screen rewrites stays its own', async () => {
  const { frame } = await screensPage()
  const drawn = () =>
    inScreen(frame, 'form', "(found => [found.value, found.offsetHeight])(screen.querySelector('output'))")
  await expect.poll(drawn).toEqual(['nobody', 60])
  await inScreen(frame, 'form', "screen.querySelector('button').click()")
  await expect.poll(drawn).toEqual(['Ada', 300])
  // Showing an element of its own moves a screen, not the page.
  expect(await frame.evaluate('[scrollX, scrollY]')).toEqual([0, 0])
})

test('the active screen keeps its presses and its scrolling, the canvas gets the rest', async () => {
  const { frame, tell, heard } = await screensPage()
  const text = () => inScreen(frame, 'plain', "screen.querySelector('button').textContent")
  await page.mouse.click(60, 90)
  expect(await text()).toBe('Pressed 0 times')
  await expect
    .poll(async () => (await heard('quorvane:page-pointer')).map(message => message.kind))
    .toEqual(expect.arrayContaining(['pointerdown', 'pointerup']))
  await page.mouse.wheel(0, 40)
  await expect.poll(() => heard('quorvane:page-wheel')).toMatchObject([{ deltaY: 40, ctrlKey: false }])

  await tell({ type: 'quorvane:activate', screenId: 'plain' })
  const presses = (await heard('quorvane:page-pointer')).length
  await expect
    .poll(() =>
      frame.evaluate(`document.querySelector('[data-quorvane-screen="plain"]').hasAttribute('data-inert')`),
    )
    .toBe(false)
  await page.mouse.click(60, 90)
  await expect.poll(text).toBe('Pressed 1 times')
  await page.mouse.wheel(0, 40)
  await expect.poll(() => inScreen(frame, 'plain', 'screen.scrollTop')).toBe(40)
  await page.keyboard.down('Control')
  await page.mouse.wheel(0, 10)
  await page.keyboard.up('Control')
  await expect
    .poll(() => heard('quorvane:canvas-wheel'))
    .toMatchObject([{ bridgeId: 'plain', ctrlKey: true }])
  expect(await heard('quorvane:page-wheel')).toHaveLength(1)
  expect(await heard('quorvane:page-pointer')).toHaveLength(presses)
  await page.keyboard.press('Escape')
  await expect.poll(() => heard('quorvane:canvas-escape')).toMatchObject([{ bridgeId: 'plain' }])
  // A link of a screen must not take the whole page away.
  const press = "new MouseEvent('click', { bubbles: true, cancelable: true, composed: true })"
  expect(await inScreen(frame, 'plain', `screen.querySelector('a').dispatchEvent(${press})`)).toBe(false)
})

test('select mode names the source of what the founder points at', async () => {
  const { frame, tell, heard } = await screensPage()
  await tell({ type: 'quorvane:select-mode', on: true, color: 'rgb(200, 0, 0)' })
  await expect
    .poll(() => frame.evaluate("document.documentElement.hasAttribute('data-quorvane-select')"))
    .toBe(true)
  await page.mouse.move(60, 90)
  await page.mouse.click(60, 90)
  await page.mouse.click(500, 400)
  await expect
    .poll(() => heard('quorvane:element-selected'))
    .toMatchObject([
      { screenId: 'plain', src: 'plain.tsx:5', tag: 'button', label: 'Pressed 0 times' },
      { screenId: 'other' },
    ])
  expect(await heard('quorvane:page-pointer')).toEqual([])
})

test('follows the canvas, and leaves screens far outside unpainted', async () => {
  const { frame, tell } = await screensPage()
  const state = () =>
    frame.evaluate(
      "[document.body.style.transform, ...[...document.querySelectorAll('[data-quorvane-screen]')].map(host => host.style.contentVisibility)]",
    )
  // "plain" ends 250 px left of the frame, "other" 150 px right of its start.
  await tell({ type: 'quorvane:canvas-view', x: -670, y: 0, scale: 1 })
  const moved = ['translate(-670px, 0px) scale(1)', 'hidden', ...Array(4).fill('visible'), 'hidden']
  await expect.poll(state).toEqual(moved)
  for (const view of [
    { x: 0, y: 0, scale: 0 },
    { x: 'a', y: 0, scale: 1 },
    { x: null, y: 0, scale: 1 },
  ])
    await tell({ type: 'quorvane:canvas-view', ...view })
  await frame.evaluate("postMessage({ type: 'quorvane:canvas-view', x: 5, y: 5, scale: 1 }, '*')")
  await tell({ type: 'quorvane:canvas-view', x: -570, y: 0, scale: 1 })
  await expect.poll(state).toEqual(['translate(-570px, 0px) scale(1)', ...Array(5).fill('visible'), 'hidden'])
})

const IMPORTED = `function Broken() { throw new Error('a broken artboard') }
const { createElement: h } = React
ReactDOM.createRoot(document.getElementById('root')).render(
  h(DesignCanvas, null, h(React.Fragment, null,
    h(DCSection, { id: 'flow', title: 'Flow', subtitle: 7 },
      h(DCArtboard, { id: 'one', label: 'First', width: 300, height: 500 }, h('h1', null, 'One')),
      h(DCArtboard, { label: 'two' }, h('h1', null, 'Two')),
      h(DCArtboard, { id: 'three' }, h(Broken)),
      h(DCPostIt, null, 'Mind the gap'), null, false),
    h(DCSection, { title: { not: 'text' } }))))`

async function importedPage(mode: unknown): Promise<string> {
  const runtime = await build({
    stdin: {
      contents: "globalThis.React = require('react'); globalThis.ReactDOM = require('react-dom/client')",
      resolveDir: import.meta.dirname,
    },
    bundle: true,
    write: false,
    format: 'iife',
    define: { 'process.env.NODE_ENV': '"production"' },
    plugins: [hostModules()],
  })
  const harness = await readStudioHarness(
    new URL('../../../resources/studio/quorvane-canvas.js', import.meta.url).pathname,
  )
  const scripts = [
    runtime.outputFiles[0]!.text,
    `__quorvaneCanvasMode=${JSON.stringify(mode ?? null)}`,
    harness,
    IMPORTED,
  ]
  return `<!doctype html><head></head><body><div id="root"></div>${scripts.map(text => `<script>${text}</script>`).join('')}</body>`
}

test('the canvas harness reports, draws one artboard, or draws the plain board', async () => {
  const open = async (mode: unknown) => {
    await page?.close()
    page = await browser().newPage()
    await page.setContent(await importedPage(mode))
  }
  const artboard = (id: string, more = {}) => ({ id, label: id, width: 390, height: 844, ...more })
  const saved = { title: 'Saved', order: ['three', 'one'], labels: { one: 'Start' }, hidden: ['two'] }
  const registry = (artboards: unknown[]) => ({
    sections: [{ id: 'flow', title: 'Saved', subtitle: '7', artboards, notes: ['Mind the gap'] }],
  })
  const one = artboard('one', { label: 'Start', width: 300, height: 500 })
  await open({ probe: true, state: { sections: { flow: { ...saved, srcKey: 'one\u001ftwo\u001fthree' } } } })
  await expect
    .poll(() => page.evaluate('__quorvaneCanvasRegistry'))
    .toEqual(registry([artboard('three'), one]))
  await open({ probe: true, state: { sections: { flow: { ...saved, srcKey: 'another source' } } } })
  await expect
    .poll(() => page.evaluate('__quorvaneCanvasRegistry'))
    .toEqual(registry([artboard('three'), one, artboard('two')]))
  await open({ artboard: 'flow/two' })
  await expect.poll(() => page.innerText('body')).toBe('Two')
  await open(undefined)
  await expect.poll(() => page.innerText('body')).toMatch(/Flow\s+7\s+First\s+One[\s\S]+a broken artboard/)
})

test('an imported canvas becomes a page whose failing artboard is named', async () => {
  const host = (artboard: string, x: number) => ({
    id: `screen-${artboard}`,
    section: 'flow',
    artboard,
    x,
    y: 0,
    width: 300,
    height: 500,
    chrome: null,
  })
  const board = [host('one', 0), host('three', 340), host('gone', 680)]
  const { heard, frame } = await onCanvas(
    composeCanvasPage(await importedPage({ board }), { width: 980, height: 500.2 }),
  )
  const [ready] = await heard('quorvane:page-ready')
  expect(ready?.screens).toEqual({
    'screen-one': { state: 'rendered' },
    'screen-three': { state: 'error', message: 'a broken artboard' },
    'screen-gone': { state: 'error', message: 'Screen rendered nothing' },
  })
  expect(await frame.evaluate('[document.body.offsetWidth, document.body.offsetHeight]')).toEqual([980, 501])
})
