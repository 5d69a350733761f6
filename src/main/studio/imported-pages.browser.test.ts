// Pages that were made elsewhere, from the export's folder to what the preview shows of them.
import fs from 'node:fs'
import path from 'node:path'
import { openTestApplication, type TestApplication } from '@quorvane/desktop-platform/testing'
import {
  type ExecutePreview,
  executePreviewDocumentOn,
  importDesignExport,
  previewWorkspace,
  WorkspaceStore,
} from '@quorvane/studio'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { offscreenPreviewSurfaces } from './preview-surfaces.ts'

let application: TestApplication
let execute: ExecutePreview

beforeAll(async () => {
  const none = () => new Response('none', { status: 404 })
  application = await openTestApplication({ app: none, studio: none })
  execute = executePreviewDocumentOn(offscreenPreviewSurfaces(application.platform.offscreen))
})
afterAll(() => application.close())

let exports = 0

/** Imports the files and gives what the expression finds in the page `index.html`. */
async function shown(files: Record<string, string>, probe: string) {
  const sourceDir = path.join(application.folder, `export-${++exports}`)
  for (const [file, content] of Object.entries(files)) {
    fs.mkdirSync(path.dirname(path.join(sourceDir, file)), { recursive: true })
    fs.writeFileSync(path.join(sourceDir, file), content)
  }
  const store = new WorkspaceStore(path.join(application.folder, 'studio'))
  const { set } = await importDesignExport({ store, workspaceSlug: 'acme', sourceDir })
  const viewport = { width: 1000, height: 600, scale: 1 }
  const workspaceRoot = store.workspacePath(set.id)
  const { ok, consoleErrors, probeResult } = await previewWorkspace(
    { workspaceRoot, sourcePath: 'index.html', viewport, vision: true, probe },
    execute,
  )
  expect({ ok, consoleErrors }).toEqual({ ok: true, consoleErrors: [] })
  return probeResult
}

const box = (name: string, size: number) => `<symbol id="${name}"><path d="M0 0h${size}v${size}z"/></symbol>`
const picture = (width: number) => `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="5"/>`

test('a built application, whose files lie at the root of its host', async () => {
  const found = await shown(
    {
      'index.html': `<!doctype html><link rel="icon" href="/icon.svg"><script type="module" crossorigin src="/assets/index.js"></script>
        <link rel="stylesheet" crossorigin href="/assets/index.css"><div id="app"></div>`,
      'assets/index.js': `import { title } from './shared.js'
        const { draw } = await import('./later.js')
        draw(document.querySelector('#app'), title)`,
      'assets/shared.js': 'export const title = "Built"',
      'assets/later.js': `export const draw = (app, title) => {
        app.innerHTML = '<h1>' + title + '</h1><img src="/assets/hero.svg"><svg><use href="/symbols.svg#box"></use></svg>'
      }`,
      'assets/index.css': 'h1 { color: rgb(1, 2, 3); width: 300px; padding: 10px }',
      'assets/hero.svg': picture(70),
      'icon.svg': picture(16),
      'symbols.svg': `<svg xmlns="http://www.w3.org/2000/svg">${box('box', 9)}</svg>`,
    },
    `({
      title: document.querySelector('h1').textContent,
      color: getComputedStyle(document.querySelector('h1')).color,
      width: document.querySelector('h1').offsetWidth,
      picture: document.images[0].naturalWidth,
      symbol: document.querySelector('use').getBBox().width,
    })`,
  )
  expect(found).toEqual({ title: 'Built', color: 'rgb(1, 2, 3)', width: 320, picture: 70, symbol: 9 })
})

test.each([
  ['the root', ''],
  ['a folder', '/team/app'],
])(
  'an application that was built for %s of its host, and draws what its address names',
  async (_, folder) => {
    const routes = `{ '${folder}/': 'Home', '${folder}/about.html': 'About' }`
    const found = await shown(
      {
        'index.html': `<!doctype html><script type="module" src="${folder}/assets/index.js"></script><p></p>`,
        'assets/index.js': `document.querySelector('p').textContent = (${routes})[location.pathname] ?? 'Not found'`,
      },
      `document.querySelector('p').textContent`,
    )
    expect(found).toBe('Home')
  },
)

test('a site whose stylesheets lie in a folder and name their neighbours', async () => {
  const found = await shown(
    {
      'index.html':
        '<!doctype html><link rel=stylesheet href=css/site.css><style>body { margin: 0; max-width: 400px }</style><p>Text</p>',
      'css/site.css': '@import "parts/look.css";',
      'css/parts/look.css': 'p { content: url(../../img/back.svg) }',
      'img/back.svg': picture(33),
    },
    `[document.body.offsetWidth, document.querySelector('p').offsetWidth, getComputedStyle(document.querySelector('p')).content.split('/').pop()]`,
  )
  expect(found).toEqual([400, 33, 'back.svg")'])
})

test('a chart that draws itself in', async () => {
  const found = await shown(
    {
      'index.html': `<!doctype html><canvas></canvas><script>
        const start = performance.now()
        const draw = now => {
          window.part = Math.min(1, (now - start) / 700)
          if (part < 1) requestAnimationFrame(draw)
        }
        requestAnimationFrame(draw)
      </script>`,
    },
    'window.part',
  )
  expect(found).toBe(1)
})
