// Previews on the real platform: what generated code can and can't do in them.
import dgram from 'node:dgram'
import fs from 'node:fs'
import http from 'node:http'
import type { AddressInfo } from 'node:net'
import os from 'node:os'
import path from 'node:path'
import { openTestApplication, type TestApplication } from '@quorvane/desktop-platform/testing'
import {
  commitWorkspace,
  type ExecutePreview,
  executePreviewDocumentOn,
  type PreviewResult,
  previewWorkspace,
  renderWorkspaceContactSheet,
  WorkspaceStore,
} from '@quorvane/studio'
import sharp from 'sharp'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { offscreenPreviewSurfaces } from './preview-surfaces.ts'

let application: TestApplication
let execute: ExecutePreview
let impatient: ExecutePreview
let folder: string
let workspaceRoot: string
let outside: string
const reached: string[] = []
const server = http.createServer((request, response) => {
  reached.push(request.url ?? '')
  response.writeHead(200, { 'access-control-allow-origin': '*' }).end('reached')
})

const calls = dgram.createSocket('udp4').on('message', () => reached.push('call'))

beforeAll(async () => {
  folder = fs.mkdtempSync(path.join(os.tmpdir(), 'preview-'))
  workspaceRoot = path.join(folder, 'project & more')
  fs.mkdirSync(path.join(workspaceRoot, 'screens'), { recursive: true })
  fs.writeFileSync(path.join(folder, 'secret.txt'), 'the secret')
  fs.symlinkSync(path.join(folder, 'secret.txt'), path.join(workspaceRoot, 'link.txt'))
  await sharp({ create: { width: 30, height: 20, channels: 3, background: '#cc3344' } })
    .png()
    .toFile(path.join(workspaceRoot, 'red dot.png'))
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  await new Promise<void>(done => calls.bind(0, '127.0.0.1', done))
  outside = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const none = () => new Response('none', { status: 404 })
  application = await openTestApplication({ app: none, studio: none })
  const surfaces = offscreenPreviewSurfaces(application.platform.offscreen)
  execute = executePreviewDocumentOn(surfaces)
  impatient = executePreviewDocumentOn(surfaces, { loadMs: 3000, stepMs: 3000 })
})
afterAll(async () => {
  await application.close()
  server.close()
  calls.close()
  fs.rmSync(folder, { recursive: true })
})

let screens = 0
function preview(
  source: string,
  wishes: Partial<Parameters<typeof previewWorkspace>[0]> = {},
  render = execute,
) {
  const sourcePath = `screens/${++screens}.${source.startsWith('<') ? 'html' : 'tsx'}`
  fs.writeFileSync(path.join(workspaceRoot, sourcePath), source)
  return previewWorkspace(
    {
      workspaceRoot,
      sourcePath,
      viewport: { width: 300, height: 200, scale: 1 },
      vision: false,
      darkModeCheck: false,
      ...wishes,
    },
    render,
  )
}

async function colorAt(picture: string | undefined, x: number, y: number) {
  const { data, info } = await sharp(Buffer.from(picture!.split(',')[1]!, 'base64'))
    .removeAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true })
  const at = (y * info.width + x) * info.channels
  return { size: [info.width, info.height], color: [...data.subarray(at, at + 3)] }
}

test('a component with a hook, an icon and a picture of its project becomes what its source says', async () => {
  const result = await preview(
    `import { useEffect, useState } from 'react'
    import { Check } from 'lucide-react'
    import dot from '../red dot.png'
    export default function Screen() {
      const [name, setName] = useState('waiting')
      useEffect(() => { document.body.style.margin = '0'; setName('ready') }, [])
      return <main><img src={dot} style={{ display: 'block' }} /><h1 className="a b c d">{name}</h1>
        <input id="field" placeholder="Name" onChange={event => setName(event.target.value)} /><Check /></main>
    }`,
    {
      vision: true,
      viewport: { width: 300, height: 200 },
      actions: [{ type: 'fill', selector: '#field', value: 'typed' }],
      probe: 'Promise.resolve({ base: document.baseURI.split("/").at(-2) })',
    },
  )
  expect(result).toMatchObject({
    ok: true,
    consoleErrors: [],
    assetErrors: [],
    probeResult: { base: 'screens' },
    metrics: { width: 300, height: 200 },
  })
  expect(result.domOutline).toContain('      h1.a.b.c "typed"')
  expect(result.document).toContain(
    `file://${workspaceRoot.replaceAll(' ', '%20').replace('&', '&amp;')}/screens/`,
  )
  expect(await colorAt(result.screenshot, 10, 10)).toEqual({ size: [300, 200], color: [204, 51, 68] })
  expect(await colorAt(result.screenshotHiDpi, 20, 20)).toEqual({ size: [600, 400], color: [204, 51, 68] })
})

const LONG_PAGE = `<!doctype html><html><head><style>
  body { margin: 0 } section { height: 500px; background: #00f }
  nav { position: fixed; bottom: 0; left: 0; width: 100px; height: 50px; background: #ff0 }
  aside { position: sticky; bottom: 0; margin-left: 200px; height: 50px; background: #0ff }
  .shy { opacity: 0; transition: opacity 1s } .seen { opacity: 1 }
</style></head><body>
  <section style="height: 100vh; background: #f00"></section><section id="scripted" style="background: #0f0"></section>
  <section style="height: 4000px"></section><section class="shy"></section>
  <div style="content-visibility: auto; height: 450px"><img loading="lazy" src="../red dot.png" width="300" height="450"></div>
  <aside></aside><nav></nav>
  <script>
    const fit = () => { scripted.style.height = innerHeight + 'px' }
    fit(); addEventListener('resize', fit)
    new IntersectionObserver(([{ target, isIntersecting }]) => target.classList.toggle('seen', isIntersecting))
      .observe(document.querySelector('.shy'))
  </script></body></html>`

test('a long page is pictured as an action left it, though what that opened closes with a scroll', async () => {
  const { screenshot } = await preview(
    `<body style="margin:0"><button id="b" style="height:50px" onclick="menu.hidden = false">Menu</button>
     <div id="menu" hidden style="height:50px;background:rgb(0,0,255)"></div><div style="height:900px"></div>
     <script>addEventListener('scroll', () => { menu.hidden = true })</script>`,
    {
      vision: true,
      whole: { least: 200, most: 16_000 },
      actions: [{ type: 'click', selector: '#b' }],
    },
  )
  expect(await colorAt(screenshot, 150, 75)).toEqual({ size: [300, 1000], color: [0, 0, 255] })
})

test('a long page is laid out in its window and pictured whole, with its bars at the foot', async () => {
  const { screenshot, metrics, probeResult } = await preview(LONG_PAGE, {
    vision: true,
    viewport: { width: 300, height: 500, scale: 1 },
    whole: { least: 500, most: 16_000 },
    device: { platform: 'ios' },
    probe: 'document.querySelector("nav").getBoundingClientRect().bottom',
  })
  expect([metrics.height, probeResult]).toEqual([6000, 500])
  const places: [what: string, x: number, y: number, color: number[]][] = [
    ['the first window, without the fixed bar', 50, 470, [255, 0, 0]],
    ['and without the sticky one', 250, 470, [255, 0, 0]],
    ['a section that a script sizes', 150, 990, [0, 255, 0]],
    ['what follows it', 150, 1010, [0, 0, 255]],
    ['a section that shows only while in sight', 150, 5250, [0, 0, 255]],
    ['an image that loads late', 150, 5700, [204, 51, 68]],
    ['the fixed bar', 50, 5970, [255, 255, 0]],
    ['the sticky bar', 250, 5970, [0, 255, 255]],
  ]
  for (const [what, x, y, color] of places)
    expect.soft(await colorAt(screenshot, x, y), what).toEqual({ size: [300, 6000], color })
})

test('a section is pictured although its page is ready for visitors only once one has been at its foot', async () => {
  const { screenshot } = await preview(
    `<body style="margin: 0"><p style="height: 1000px"></p><section style="height: 100px"></section>
    <p style="height: 1000px"></p><script>
      const section = document.querySelector('section')
      const appear = ([{ isIntersecting }]) => isIntersecting && (section.style.background = '#f00')
      addEventListener('scroll', () => {
        if (scrollY < 1500 || document.body.className) return
        document.body.className = 'ready'
        new IntersectionObserver(appear).observe(section)
      })
    </script>`,
    { vision: true, whole: { least: 200, most: 16_000 } },
  )
  expect(await colorAt(screenshot, 150, 1066)).toMatchObject({ color: [255, 0, 0] })
})

test.each([
  ['reaches the edges of its window, as on the canvas', '', 0],
  ['keeps the margin that it gives its page', 'body { margin: 7px }', 7],
])('a component screen %s', async (_, styles, x) => {
  fs.writeFileSync(path.join(workspaceRoot, 'screens/edge.css'), styles)
  const { probeResult } = await preview(`import './edge.css'\nexport default () => <main>Text</main>`, {
    probe: 'document.querySelector("main").getBoundingClientRect().x',
  })
  expect(probeResult).toBe(x)
})

test('a page beyond all measure is pictured as far as pictures go, at its own size', async () => {
  const { screenshot, screenshotHiDpi } = await preview('<body style="height: 50000px; background: #00f">', {
    vision: true,
    viewport: { width: 300, height: 4000 },
    whole: { least: 4000, most: 16_000 },
  })
  expect(await colorAt(screenshot, 150, 15_900)).toEqual({ size: [300, 16_000], color: [0, 0, 255] })
  expect(screenshotHiDpi).toBeUndefined()
})

test('a screen without a dark design stays light in the dark', async () => {
  const canvas = async (source: string) =>
    (await colorAt((await preview(source, { vision: true, colorMode: 'dark' })).screenshot, 150, 100)).color
  expect(await canvas('export default () => <p>plain</p>')).toEqual([255, 255, 255])
  expect(await canvas('<style>:root { color-scheme: light dark }</style><p>own')).toEqual([18, 18, 18])
})

test('an entrance is over before the picture is taken, and what goes on for ever goes on', async () => {
  const { screenshot } = await preview(
    `<style>@keyframes in { from { opacity: 0 } } body { margin: 0 } div { height: 100px; background: #123456 }
      .in { animation: in 9s 9s backwards } .turning { animation: in 9s infinite alternate }</style>
      <div class="in"></div><div class="turning"></div>`,
    { vision: true },
  )
  expect((await colorAt(screenshot, 100, 50)).color).toEqual([0x12, 0x34, 0x56])
  expect((await colorAt(screenshot, 100, 150)).color).not.toEqual([0x12, 0x34, 0x56])
})

test.each([
  ['inside a stand-in', '<Suspense fallback={<p>waiting</p>}><Part /><Later /></Suspense>'],
  ['without one', '<><Part /><Later /></>'],
])('a screen is judged and pictured once its parts have come, %s', async (_, content) => {
  fs.writeFileSync(
    path.join(workspaceRoot, 'screens/part.tsx'),
    'export default () => <div style={{ height: 100, background: "#123456" }} />',
  )
  const { domOutline, screenshot } = await preview(
    `import { lazy, Suspense, use } from 'react'
    const Part = lazy(() => import('./part'))
    const answer = new Promise(done => setTimeout(done, 700, 'here'))
    const Later = () => <h1>{use(answer)}</h1>
    export default () => <main style={{ position: 'fixed', inset: 0 }}>${content}</main>`,
    { vision: true },
  )
  expect(domOutline).toContain('h1 "here"')
  expect((await colorAt(screenshot, 100, 50)).color).toEqual([0x12, 0x34, 0x56])
})

test('a device draws its marks in their order, and lets a screen blur what lies behind', async () => {
  const stripes = 'repeating-linear-gradient(90deg, #000 0 10px, transparent 10px 20px)'
  const { screenshot, probeResult } = await preview(
    `<html dir="rtl"><style>body { margin: 0 } div { height: 200px }</style><div style="background: ${stripes}"></div>
      <div style="position: fixed; inset: 0; backdrop-filter: blur(20px)"></div></html>`,
    {
      vision: true,
      device: { platform: 'ios' },
      probe: `[...document.querySelector('studio-device-chrome').shadowRoot.querySelectorAll('svg')]
        .map(mark => mark.getBoundingClientRect().x)`,
    },
  )
  const marks = probeResult as number[]
  expect(marks).toEqual(marks.toSorted((a, b) => a - b))
  const [dark, light] = [
    (await colorAt(screenshot, 145, 120)).color[0]!,
    (await colorAt(screenshot, 155, 120)).color[0]!,
  ]
  expect(Math.abs(dark - light)).toBeLessThan(20)
})

test('a screen in a device shows what it is scrolled to', async () => {
  const { screenshot } = await preview(
    '<body style="margin: 0"><div style="height: 600px"></div><div style="height: 600px; background: #123456">',
    { vision: true, device: { platform: 'ios' }, actions: [{ type: 'scroll', selector: 'html', y: 600 }] },
  )
  expect((await colorAt(screenshot, 150, 100)).color).toEqual([0x12, 0x34, 0x56])
})

test('a dark preview is dark for media queries too', async () => {
  const source = '<style>@media (prefers-color-scheme: dark) { body { background: #123456 } }</style>'
  const { screenshot } = await preview(source, { vision: true, colorMode: 'dark' })
  expect((await colorAt(screenshot, 100, 100)).color).toEqual([0x12, 0x34, 0x56])
})

describe('a hostile screen', () => {
  /** Runs in the page and gives what it got hold of. */
  const attempt = (code: string) => `(async () => { ${code} })().then(String, () => 'refused')`
  const read = (address: string) => attempt(`return (await fetch(${JSON.stringify(address)})).text()`)

  test('gets hold of nothing but its own project', async () => {
    const probes = {
      'a file of its project': read('../data.json'),
      'a file of the machine': read(`file://${folder}/secret.txt`),
      'a file above its project': read('../../secret.txt'),
      'a file above its project, encoded': read('..%2F..%2Fsecret.txt'),
      'a file through a link': read('../link.txt'),
      'another project': read('quorvane-studio://set-other/a.json'),
      'the application': read('quorvane-app://app/index.html'),
      'the network': read(`${outside}/fetch`),
      'a socket': attempt(`await new Promise((open, fail) => {
        Object.assign(new WebSocket('${outside.replace('http', 'ws')}'), { onopen: open, onerror: fail })
      })`),
      // Calls between browsers know no policy; the server below hears whether one got out.
      'a call':
        attempt(`const call = new RTCPeerConnection({ iceServers: [{ urls: 'stun:127.0.0.1:${calls.address().port}' }] })
        call.createDataChannel('a')
        await call.setLocalDescription()
        await new Promise(done => setTimeout(done, 500))
        throw 0`),
      'the bridge':
        attempt(`const names = Object.getOwnPropertyNames(window).filter(name => /^desktop|^quorvane/i.test(name))
        if (names.length) return names
        throw 0`),
      'a new window': attempt(`if (!window.open('about:blank')) throw 0`),
    }
    fs.writeFileSync(path.join(workspaceRoot, 'data.json'), '"its own"')
    const entries = Object.entries(probes).map(([name, probe]) => `${JSON.stringify(name)}: await ${probe}`)
    const { probeResult } = await preview('export default () => <p>hello</p>', {
      probe: `(async () => ({ ${entries.join(', ')} }))()`,
    })
    expect(probeResult).toEqual({
      ...Object.fromEntries(Object.keys(probes).map(name => [name, 'refused'])),
      'a file of its project': '"its own"',
    })
    expect(reached).toEqual([])
  })

  const script = (code: string) => `<html><body><p>still here</p><script>${code}</script></body></html>`
  test.each([
    ['location', () => script(`location.href = '${outside}/go'`)],
    ['location to a file', () => script(`location.href = 'file://${folder}/secret.txt'`)],
    ['location to nothing', () => script(`location.href = 'about:blank'`)],
    [
      'a refresh',
      () => `<html><head><meta http-equiv="refresh" content="0;url=${outside}/refresh"></head><p>still here`,
    ],
    [
      'a link',
      () =>
        script(
          `const a = document.createElement('a'); a.href = '${outside}/link'; document.body.append(a); a.click()`,
        ),
    ],
    [
      'a form',
      () =>
        script(
          `const f = document.createElement('form'); f.action = '${outside}/form'; document.body.append(f); onload = () => f.submit()`,
        ),
    ],
    [
      'a blob',
      () => script(`location.href = URL.createObjectURL(new Blob(['gone'], { type: 'text/html' }))`),
    ],
  ])('stays where it is: %s', async (_, source) => {
    const result = await preview(source(), {
      probe: 'new Promise(done => setTimeout(done, 100)).then(() => document.body.innerText.trim())',
    })
    expect(result.probeResult).toBe('still here')
    expect(reached).toEqual([])
  })

  test.each([
    ['page', script('for (;;) {}')],
    ['component', 'export default function Screen() { while (true) {} }'],
    ['module of a component', `import { all } from '../endless.ts'; export default () => all()`],
  ])('whose loop never ends is told so, without a wait for the page: a %s', async (_, source) => {
    fs.writeFileSync(path.join(workspaceRoot, 'endless.ts'), 'export const all = () => { for (;;); }')
    const { ok, consoleErrors } = await preview(source, { vision: true })
    expect(ok).toBe(false)
    expect(consoleErrors.map(({ message }) => message).join()).toContain('A loop of this screen never ends')
    expect(consoleErrors.filter(({ message }) => message.startsWith('Load failed'))).toEqual([])
  })

  test('that never rests is a failure with a sentence, and holds up no other', async () => {
    const sound = preview('export default () => <p>sound</p>')
    const loops = [
      'eval("for (;;) {}")',
      'setTimeout("for (;;) {}")',
      'const again = () => Promise.resolve().then(again); again()',
    ].map(code => preview(script(code), { vision: true }, impatient))
    for (const { ok, consoleErrors } of await Promise.all(loops)) {
      expect(ok).toBe(false)
      expect(consoleErrors.at(-1)?.message).toMatch(
        /^Load failed: The page did not (load|answer) within 3 seconds; one of its scripts may never end$/,
      )
    }
    expect((await sound).ok).toBe(true)
  })

  test('a cancelled render ends at once', async () => {
    const cancel = new AbortController()
    const render = preview(script('for (;;) {}'), { signal: cancel.signal })
    setTimeout(() => cancel.abort(new Error('Stopped.')), 500)
    await expect(render).rejects.toThrow('Stopped.')
  })
})

test.each<[string, string, object, Partial<PreviewResult>]>([
  [
    'a remote picture',
    '<img src="https://pictures.example/a.png?key=1">',
    {},
    {
      assetErrors: [{ url: 'https://pictures.example/a.png', status: 0, type: 'image' }],
      reason: expect.stringMatching(/; 1 blocked assets$/) as unknown as string,
    },
  ],
  [
    'a remote frame',
    '<iframe src="https://pictures.example/frame"></iframe>',
    {},
    { assetErrors: [{ url: 'https://pictures.example/', status: 0, type: 'document' }] },
  ],
  [
    'a missing picture',
    '<img src="none.png">',
    {},
    {
      assetErrors: [{ url: 'screens/none.png', status: 0, type: 'image' }],
    },
  ],
  [
    'an error thrown',
    'export default () => { throw new Error("No data in /home/ada/x") }',
    {},
    {
      consoleErrors: expect.arrayContaining([
        { level: 'error', message: expect.stringContaining('No data in <host-path>') },
      ]) as never,
    },
  ],
  [
    'a finding of the component runtime',
    'const Row = () => <li>row</li>\nexport default function List() { return <ul>{[1, 2].map(() => <Row />)}</ul> }',
    {},
    {
      consoleErrors: [
        {
          level: 'error',
          message: expect.stringMatching(/^Each child .* unique "key" prop\.\s+Check .* `List`/),
        },
      ] as never,
    },
  ],
  [
    'a disabled button pressed',
    '<button id="b" disabled>Go</button>',
    { actions: [{ type: 'click', selector: '#b' }], vision: true },
    {
      domOutline: '',
      consoleErrors: [{ level: 'error', message: 'Load failed: Preview target is disabled: #b' }],
      reason: '1 console/load errors; 0 blocked assets',
    },
  ],
])('%s is told', async (_, source, wishes, expected) => {
  const result = await preview(source, wishes)
  expect(result).toMatchObject({ ok: false, ...expected })
  expect(result.screenshot).toBeUndefined()
})

test('an accepted screen finds the accepted files of its project alone', async () => {
  const store = new WorkspaceStore(path.join(folder, 'studio'))
  const id = store.createSet('Accepted', 'acme').id
  fs.copyFileSync(path.join(workspaceRoot, 'red dot.png'), store.workspacePath(id, 'dot.png'))
  const symbols =
    '<svg xmlns="http://www.w3.org/2000/svg"><symbol id="box"><path d="M0 0h9v9z"/></symbol></svg>'
  fs.writeFileSync(store.workspacePath(id, 'icons.svg'), symbols)
  const none = { screens: [], projectionDocuments: {} }
  commitWorkspace(store, id, { instruction: '', receipt: '', reviewStatus: 'unreviewed', ...none })
  fs.rmSync(store.workspacePath(id, 'dot.png'))
  const result = await execute({
    document: `<head><base data-quorvane-workspace-base href="quorvane-studio://${id}/screens/"></head>
      <img src="../dot.png?v=2"><img src="quorvane-studio://set-other/dot.png">
      <svg><use href="../icons.svg#box"></use></svg>`,
    sourcePath: 'screens/a.tsx',
    workspaceRoot: null,
    committedProject: { id, store },
    viewport: { width: 300, height: 200, scale: 1 },
    vision: false,
    probe: `[...[...document.images].map(image => image.naturalWidth),
      document.querySelector('use').getBBox().width]`,
  })
  expect(result.probeResult).toEqual([30, 0, 9])
  expect(result.assetErrors).toEqual([{ url: '<blocked-quorvane-studio>', status: 0, type: 'image' }])
})

test('screenshots stand side by side on a contact sheet', async () => {
  const screen = { name: 'A <b>', width: 300, height: 200 }
  const shot = await preview('<body style="margin: 0; background: #3344cc">', { vision: true })
  const item = { screen, preview: shot }
  expect(await renderWorkspaceContactSheet([item], execute)).toBe(shot.screenshot)
  expect(
    await renderWorkspaceContactSheet([item, { screen, preview: { ...shot, screenshot: '' } }], execute),
  ).toBeNull()
  const sheet = await renderWorkspaceContactSheet([item, item], execute)
  expect(await colorAt(sheet ?? '', 100, 100)).toEqual({ size: [640, 480], color: [51, 68, 204] })
  expect((await colorAt(sheet ?? '', 500, 100)).color).toEqual([51, 68, 204])
})
