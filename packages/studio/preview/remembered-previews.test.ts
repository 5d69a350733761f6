import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { temporaryFolder, writeFiles } from '../workspace/testing/project.ts'
import type { PreviewDocumentInput, PreviewResult } from './preview.ts'
import { rememberPreviews } from './remembered-previews.ts'

test('a screen is rendered again when it, what it loads or how it is looked at has changed', async () => {
  const workspaceRoot = temporaryFolder()
  const picture = join(workspaceRoot, 'a.png')
  writeFiles(workspaceRoot, { 'a.png': 'a' })
  await wait(50)
  let renders = 0
  let more: Partial<PreviewResult> = {}
  const execute = rememberPreviews(async ({ document, sourcePath }) => {
    renders++
    const checks = { findings: [], inventory: {}, counts: {}, truncated: false } as never
    const metrics = { nodes: 1, width: 1, height: 1, loadMs: 1 }
    const lists = { tokenErrors: [], consoleErrors: [], assetErrors: [], loadedFiles: [picture] }
    return { ok: true, sourcePath, document, domOutline: '', checks, metrics, ...lists, ...more }
  })
  const input: PreviewDocumentInput = {
    ...{ document: '<img src="a.png">', sourcePath: 'a.html', workspaceRoot, vision: true },
    viewport: { width: 300, height: 200 },
  }
  const rendersFor = async (change: Partial<PreviewDocumentInput> = {}) => {
    const before = renders
    await execute({ ...input, ...change, signal: new AbortController().signal })
    return renders - before
  }
  expect([await rendersFor(), await rendersFor()]).toEqual([1, 0])
  expect(await rendersFor({ colorMode: 'dark' })).toBe(1)
  expect(await rendersFor({ document: '<img src="a.png" alt="">' })).toBe(1)
  writeFileSync(picture, 'b')
  expect(await rendersFor()).toBe(1)
  more = { ok: false }
  const failing = { document: '<p>' }
  expect([await rendersFor(failing), await rendersFor(failing)]).toEqual([1, 1])
})
