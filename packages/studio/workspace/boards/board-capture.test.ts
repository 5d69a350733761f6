import { layoutStudioBoard } from '@shared/studio/board-layout.ts'
import { MEDIA } from '@shared/studio/media.ts'
import { expect, test } from 'vitest'
import type { PreviewResult, WorkspacePreviewInput } from '../../preview/preview.ts'
import { temporaryFolder, writeFiles } from '../testing/project.ts'
import { type BoardPreviewRequest, previewWorkspaceBoard } from './board-capture.ts'
import { buildWorkspaceBoardDocument } from './board-document.ts'

const PNG = 'data:image/png;base64,AAAA'
const rendered = (more: Partial<PreviewResult> = {}): PreviewResult => ({
  ok: true,
  sourcePath: '',
  document: '',
  screenshot: PNG,
  tokenErrors: [],
  domOutline: '',
  consoleErrors: [],
  assetErrors: [],
  metrics: { nodes: 1, width: 390, height: 700, loadMs: 1 },
  ...more,
})

const SCREENS = ['Home', 'HomeDark', 'Settings']
const BOARD = {
  title: 'A "quoted" <b>',
  sections: [
    { id: 'main', title: 'Main', screens: [{ screen: 'screens/Home.tsx' }] },
    { id: 'rest', title: 'Rest', screens: [{ screen: 'screens/Settings.tsx' }] },
  ],
  connections: [{ from: 'screens/Home.tsx', to: 'screens/Settings.tsx' }],
  notes: [{ text: 'Loose' }, { text: 'On settings', screen: 'screens/Settings.tsx' }],
}

/** Captures the page of three screens; answers the renders that were asked for. */
async function capture(
  request: Partial<BoardPreviewRequest> = {},
  screenResult: (input: WorkspacePreviewInput) => PreviewResult = () => rendered(),
) {
  const workspaceRoot = temporaryFolder()
  const sources = SCREENS.map(name => `screens/${name}.tsx`)
  writeFiles(workspaceRoot, {
    ...Object.fromEntries(sources.map(source => [source, ''])),
    'Root.html': '',
    'pages.json': JSON.stringify({
      pages: [
        { id: 'shop', name: 'Shop', screens: sources, board: BOARD },
        { id: 'blank', name: 'Blank', screens: [] },
        { id: 'imported', name: 'Imported', screens: ['Root.html'] },
      ],
    }),
  })
  const screens: WorkspacePreviewInput[] = []
  const documents: string[] = []
  const result = await previewWorkspaceBoard(
    { workspaceRoot, pageId: 'shop', medium: MEDIA.mobile, ...request },
    {
      preview: async input => {
        screens.push(input)
        return screenResult(input)
      },
      execute: async input => {
        documents.push(`${input.sourcePath}\n${input.document}`)
        return rendered()
      },
    },
  )
  const looks = screens.map(({ sourcePath, viewport, colorMode }) => [sourcePath, viewport.height, colorMode])
  return { result, looks, documents }
}

test('renders the light screens, growing those whose content is higher', async () => {
  const { result, looks, documents } = await capture({}, ({ sourcePath, viewport }) =>
    rendered({
      metrics: {
        nodes: 1,
        width: 390,
        loadMs: 1,
        height: sourcePath.includes('Home') ? 1900 : viewport.height,
      },
    }),
  )
  expect(looks).toEqual([
    ['screens/Home.tsx', 844, undefined],
    ['screens/Settings.tsx', 844, undefined],
  ])
  expect(result).toMatchObject({
    ok: true,
    errors: [],
    screenIds: ['screen-home', 'screen-settings'],
    screenshot: PNG,
  })
  expect(Math.max(result.width, result.height)).toBe(2400)
  expect(documents[0]).toContain('width:390px;height:1900px')
  expect(documents[0]).toMatch(/^pages\.json#shop\n/)
  expect(documents[0]).toContain('A &quot;quoted&quot; &lt;b&gt;')
})

test('renders dark siblings as they are and forces dark on the others', async () => {
  const { looks } = await capture({ renderMode: 'dark' })
  expect(looks).toEqual([
    ['screens/HomeDark.tsx', 844, undefined],
    ['screens/Settings.tsx', 844, 'dark'],
  ])
})

test('captures one section with what belongs to it', async () => {
  const { result, documents } = await capture({ sectionId: 'main' })
  expect(result.screenIds).toEqual(['screen-home'])
  expect(documents[0]).toMatch(/^pages\.json#shop\/main\n/)
  expect(documents[0]).toContain('Loose')
  expect(documents[0]).not.toMatch(/On settings|data-connection/)
})

test.each<[string, Partial<BoardPreviewRequest>]>([
  [
    'Page "x" was not found in pages.json. For imported root HTML, use render_workspace instead.',
    { pageId: 'x' },
  ],
  [
    'Imported root HTML is already a complete page; use render_workspace instead of composing a board.',
    { pageId: 'imported' },
  ],
  ['Page "blank" has no screens to render.', { pageId: 'blank' }],
  ['Section "x" was not found on page "shop".', { sectionId: 'x' }],
  ['Screen viewport dimensions must be positive finite numbers', { medium: { ...MEDIA.mobile, width: 0 } }],
  ['Board preview was cancelled.', { signal: AbortSignal.abort() }],
])('answers "%s"', async (error, request) => {
  const { result, looks } = await capture(request)
  expect([result.ok, result.errors, looks]).toEqual([false, [error], []])
})

test('collects the failures of every screen and builds no board then', async () => {
  const failures = [
    rendered({ ok: false, reason: 'Broken', consoleErrors: [{ level: 'error', message: 'x is undefined' }] }),
    rendered({ screenshot: 'data:image/jpeg;base64,AAAA' }),
  ]
  const { result, documents } = await capture({}, () => failures.shift()!)
  expect(result.errors).toEqual([
    'screens/Home.tsx: Broken; x is undefined',
    'screens/Settings.tsx: Screen preview did not return a PNG screenshot.',
  ])
  expect(documents).toEqual([])
})

test('stops between two renders when it is cancelled', async () => {
  const stop = new AbortController()
  const { result, looks } = await capture({ signal: stop.signal }, () => {
    stop.abort()
    return rendered()
  })
  expect([result.ok, result.errors, looks.length]).toEqual([false, ['Board preview was cancelled.'], 1])
})

test.each([
  [4800, 1200, 0.5, 2400, 600],
  [1000, 600, 1, 1000, 600],
  [2401, 10, 2400 / 2401, 2400, 10],
])('shrinks a board of %i by %i pixels to fit', (width, height, scale, imageWidth, imageHeight) => {
  const layout = { ...layoutStudioBoard([]), width, height }
  const { document: _, ...size } = buildWorkspaceBoardDocument({ layout, screenshots: new Map() })
  expect(size).toEqual({ width: imageWidth, height: imageHeight, scale })
})
