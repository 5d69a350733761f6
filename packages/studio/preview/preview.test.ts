import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import sharp from 'sharp'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { compileThemeRuntime } from '../theme/runtime.ts'
import { exampleTheme } from '../theme/testing/example-theme.ts'
import { executePreviewDocumentOn } from './execute.ts'
import type { PreviewDocumentInput, PreviewResult, PreviewSurfaceOptions } from './preview.ts'
import { previewWorkspace } from './preview-workspace.ts'

const dom = { nodes: 3, width: 300, height: 900, outline: 'html' }
const calls: string[] = []

/** A surface that a page drives: `page` runs during the load. */
const surfaces = (page: (options: PreviewSurfaceOptions) => void = () => {}, capture = new Uint8Array()) => ({
  async open(options: PreviewSurfaceOptions) {
    calls.push('open')
    return {
      documentUrl: 'quorvane-studio://preview/p.html',
      load: async () => page(options),
      evaluate: async <T>(script: string) => {
        if (script === 'fail') throw new Error('No such thing in /home/ada/x')
        if (script.includes('collectDesignChecks')) throw new Error('checks broke')
        return dom as T
      },
      capture: async () => capture,
      close: async () => void calls.push('close'),
    }
  },
})
const input: PreviewDocumentInput = {
  document: '<p>',
  sourcePath: 'a.tsx',
  workspaceRoot: null,
  viewport: { width: 300, height: 200 },
  vision: true,
}

test('a quiet page is sound even when checks and probe could not run', async () => {
  const result = await executePreviewDocumentOn(
    surfaces(({ onConsole }) => onConsole({ level: 'info', message: 'hello' })),
  )({ ...input, probe: 'fail' })
  expect(result).toEqual({
    ok: true,
    sourcePath: 'a.tsx',
    document: '<p>',
    tokenErrors: [],
    domOutline: 'html',
    consoleErrors: [
      { level: 'info', message: 'hello' },
      { level: 'warn', message: 'Design checks did not run: checks broke' },
      { level: 'warn', message: 'Probe failed: No such thing in <host-path>' },
    ],
    assetErrors: [],
    metrics: { nodes: 3, width: 300, height: 900, loadMs: expect.any(Number) },
  })
})

test('a fault counts even when the lists have no room for it', async () => {
  const result = await executePreviewDocumentOn(
    surfaces(({ onConsole }) => {
      for (let n = 0; n < 100; n++) onConsole({ level: 'log', message: `${n}` })
      onConsole({ level: 'error', message: 'late' })
    }),
  )(input)
  expect([result.ok, result.reason, result.consoleErrors.length]).toEqual([
    false,
    '100 console/load errors; 0 blocked assets',
    100,
  ])
})

test('a failing page is a result, and its surface is closed', async () => {
  calls.length = 0
  const result = await executePreviewDocumentOn(
    surfaces(() => {
      throw new Error('net::ERR at quorvane-studio://preview/p.html')
    }),
  )(input)
  expect(result).toMatchObject({
    ok: false,
    domOutline: '',
    consoleErrors: [{ level: 'error', message: 'Load failed: net::ERR at <preview-document>' }],
    metrics: { nodes: 0, width: 300, height: 200 },
  })
  expect(calls).toEqual(['open', 'close'])
})

test('pictures come at the size of the page and at its scale', async () => {
  const create = { width: 600, height: 400, channels: 3, background: 'red' } as const
  const png = await sharp({ create }).png().toBuffer()
  const execute = executePreviewDocumentOn(surfaces(() => {}, png))
  const widthOf = async (picture = '') =>
    (await sharp(Buffer.from(picture.slice(22), 'base64')).metadata()).width
  const both = await execute(input)
  expect([await widthOf(both.screenshot), await widthOf(both.screenshotHiDpi)]).toEqual([300, 600])
  const one = await execute({ ...input, viewport: { ...input.viewport, scale: 1 } })
  expect([await widthOf(one.screenshot), one.screenshotHiDpi]).toEqual([600, undefined])
  const long = await execute({ ...input, viewport: { width: 300, height: 9000 } })
  expect(long.screenshotHiDpi).toBeUndefined()
})

test('a document over 128 MiB opens nothing', async () => {
  calls.length = 0
  const execute = executePreviewDocumentOn(surfaces())
  const document = 'é'.repeat(64 * 1024 * 1024)
  expect((await execute({ ...input, document })).ok).toBe(true)
  await expect(execute({ ...input, document: `${document}a` })).rejects.toThrow(
    'Preview document exceeds the 128 MiB limit',
  )
  expect(calls).toEqual(['open', 'close'])
})

let workspaceRoot: string
beforeAll(() => {
  workspaceRoot = fs.mkdtempSync(path.join(os.tmpdir(), 'themed-'))
  fs.mkdirSync(path.join(workspaceRoot, 'screens'))
})
afterAll(() => fs.rmSync(workspaceRoot, { recursive: true }))

const theme = compileThemeRuntime(exampleTheme(), () => new Uint8Array())
async function preview(source: string) {
  fs.writeFileSync(path.join(workspaceRoot, 'screens/a.tsx'), source)
  const rendered: PreviewDocumentInput[] = []
  const viewport = { width: 390, height: 844 }
  const result = await previewWorkspace(
    {
      workspaceRoot,
      sourcePath: 'screens/a.tsx',
      theme,
      colorMode: 'dark',
      viewport,
      vision: false,
      probe: '1',
    },
    async render => {
      rendered.push(render)
      return { ok: true } as PreviewResult
    },
  )
  return { result, rendered: rendered[0] }
}

test('a themed screen is rendered with its theme, mode and device', async () => {
  const { rendered } = await preview('export default () => <p className="text-body">hello</p>')
  expect(rendered).toMatchObject({ sourcePath: 'screens/a.tsx', workspaceRoot, vision: false, probe: '1' })
  expect(rendered?.document).toContain(`data-revision="${theme.revision}"`)
  expect(rendered?.document).toMatch(/<html[^>]* data-theme="dark"/)
  expect(rendered?.document).toContain('data-quorvane-device')
})

test('a screen that ignores the theme is not rendered', async () => {
  const { result, rendered } = await preview(
    'export default () => <p style={{ color: "red", gap: 2 }}>hello</p>',
  )
  expect(rendered).toBeUndefined()
  expect(result).toMatchObject({
    ok: false,
    reason: '3 token conformance errors',
    metrics: { nodes: 0, width: 390, height: 844, loadMs: 0 },
  })
  expect(result.tokenErrors.map(({ rule }) => rule)).toEqual([
    'token-free-graph',
    'literal-color',
    'literal-spacing',
  ])
})
