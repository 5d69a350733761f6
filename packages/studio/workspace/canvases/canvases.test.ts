/*
 * Exercises canvas handling on temporary project trees: injecting the mode script, probing pages,
 * noticing changed sources, refusing script paths that leave the import folder, and refreshing the
 * harness. Probes are plain async functions, so nothing is rendered. Registry and pending answers
 * are read back from the files that earlier steps wrote, which makes the order of steps inside a
 * test significant.
 */
import { rmSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import type { CanvasSection } from '@shared/studio/canvas.ts'
import { expect, test } from 'vitest'
import { screen, temporaryFolder, writeFiles } from '../testing/project.ts'
import { canvasModeInput, injectCanvasMode } from './canvas-mode.ts'
import { isClaudeHarnessFile } from './imported-scripts.ts'
import { pendingCanvases, refreshCanvasHarness } from './pending.ts'
import {
  canvasSourceHashes,
  probeCanvas,
  readCanvasRegistryEntry,
  refreshCanvasRegistries,
} from './registry.ts'

const HARNESS = '_imported/js/quorvane-canvas.js'
/**
 * Holds the three marks that isClaudeDesignHarness looks for, so any readable imported script with
 * this text counts as an export harness.
 */
const EXPORTED = 'function DesignCanvas(){} DCArtboard; Object.assign(window, {})'
const EMPTY_TEXT = 'e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855'
const pageWith = (...scripts: string[]) => scripts.map(src => `<script src="${src}"></script>`).join('')

function tree(files: Record<string, string>): string {
  const root = temporaryFolder()
  writeFiles(root, files)
  return root
}

const MODE = '<script data-quorvane-canvas-mode>window.__quorvaneCanvasMode={"artboard":"s/a"}</script>'
test.each([
  [`<script src="a.js"></script>|<SCRIPT defer SRC='${HARNESS}'>`],
  ['<script src="a.js"></script>|<script data-quorvane-imported-shim>'],
  ['<p>|</BODY ></html>'],
  ['<p>|'],
])('sets the mode before the harness runs in %s', marked => {
  const html = marked.replace('|', '')
  // A replacer function inserts MODE literally, whereas a replacement string would have its dollar
  // patterns interpreted.
  expect(injectCanvasMode(html, { artboard: 's/a' })).toBe(marked.replace('|', () => MODE))
})

test('a saved arrangement can not close the mode script', () => {
  const state = '</script><script>alert(1)'
  // With "<" written as an escape, the HTML parser sees no closing tag while JavaScript still
  // reads the same string.
  expect(injectCanvasMode('', { probe: true, state })).toContain('"\\u003c/script>\\u003cscript>alert(1)"')
  expect(canvasModeInput(screen('A', { artboard: { section: 's', id: 'a' } }))).toEqual({
    canvasMode: { artboard: 's/a' },
  })
  // Without an artboard the result has no canvasMode key at all, so merging it into a request
  // changes nothing.
  expect(canvasModeInput(screen('A'))).toEqual({})
})

const sections: CanvasSection[] = [
  { id: 's', artboards: [{ id: 'a', label: 'A', width: 1, height: 1 }], notes: [] },
]

// Covers a missing probe, sections without artboards, no answer, a thrown Error and a rejection
// that is not an Error, which has no message to record.
test.each([
  ['no canvas reader is available', undefined],
  ['its harness reported no artboards', async () => [{ ...sections[0]!, artboards: [] }]],
  ['its harness reported no artboards', async () => undefined],
  ['render failed', async () => Promise.reject(new Error('render failed'))],
  ['unknown error', async () => Promise.reject('x')],
])('records why a canvas could not be read: %s', async (reason, probe) => {
  const root = tree({ 'A.html': pageWith(HARNESS) })
  expect(pendingCanvases(root)).toEqual(['A.html'])
  const warnings: string[] = []
  const registry = await probeCanvas(probe, root, 'A.html', undefined, warnings)
  expect(registry).toMatchObject({ sections: [], failed: reason })
  expect(warnings).toEqual([`A.html: the canvas could not be read (${reason}); it stays one page.`])
  // The failure was saved with the current source hashes, so it counts as an up-to-date registry
  // and the page is no longer offered.
  expect(pendingCanvases(root)).toEqual([])
})

test('reads a canvas again after a change of the page or of one of its scripts', async () => {
  const root = tree({
    'A.html': pageWith('_imported/js/a.js', HARNESS),
    '_imported/js/a.js': 'a',
    [HARNESS]: 'h',
  })
  const probed: unknown[] = []
  const probe = async (_root: string, file: string, state: unknown) => {
    probed.push([file, state])
    return sections
  }
  // B has no artboard and is therefore filtered out before any probing.
  const artboards = [screen('A', { sourcePath: 'A.html', artboard: { section: 's', id: 'a' } }), screen('B')]
  const refresh = () => refreshCanvasRegistries(root, artboards, probe, [])
  writeFiles(root, { '.design-canvas.state.json': '{"a":1}' })
  await refresh()
  await refresh()
  // Two refreshes but one probe: the second finds a current registry and skips the page.
  expect(probed).toEqual([['A.html', { a: 1 }]])
  expect(readCanvasRegistryEntry(root, 'A.html')).toMatchObject({ registry: { sections }, stale: false })
  writeFiles(root, { [HARNESS]: 'newer' })
  // The shipped harness is left out of the source hashes, so replacing it does not make the
  // registry stale.
  expect(readCanvasRegistryEntry(root, 'A.html')!.stale).toBe(false)
  rmSync(join(root, '_imported/js/a.js'))
  // The page still names the deleted script, which now hashes as empty text instead of "a", so the
  // recorded hash no longer matches.
  expect(readCanvasRegistryEntry(root, 'A.html')!.stale).toBe(true)
  expect(pendingCanvases(root)).toEqual(['A.html'])
  await refresh()
  expect(probed).toHaveLength(2)
})

test("an untrusted page can not have the founder's files read", () => {
  const root = tree({
    'secret.js': EXPORTED,
    'tree/_imported/js/own.js': EXPORTED,
    'tree/_imported/js/folder/x': '',
  })
  const imported = join(root, 'tree')
  symlinkSync(join(root, 'secret.js'), join(imported, '_imported/js/link.js'))
  symlinkSync(root, join(imported, '_imported/js/linked'))
  // In turn: climbing out of the tree, a linked file, a file behind a linked folder, a directory
  // and a missing file.
  const outside = ['../../../secret.js', 'link.js', 'linked/secret.js', 'folder', 'missing.js'].map(
    name => `_imported/js/${name}`,
  )
  writeFiles(imported, { 'A.html': pageWith(...outside) })
  const { 'A.html': _page, ...scripts } = canvasSourceHashes(imported, 'A.html')
  // Refused paths keep their entry but hash as empty text, so nothing from secret.js reaches the
  // result.
  expect(scripts).toEqual(Object.fromEntries(outside.map(path => [path, EMPTY_TEXT])))
  expect(outside.some(path => isClaudeHarnessFile(imported, path))).toBe(false)
  // The same text in a regular file inside the folder is recognised, which shows that the refusals
  // above come from the path.
  expect(isClaudeHarnessFile(imported, '_imported/js/own.js')).toBe(true)
})

test('offers the pages that still run the export harness', () => {
  const root = tree({
    'b.html': pageWith('_imported/js/own.js'),
    'A.htm': pageWith(HARNESS),
    'plain.html': '<p>',
    '_imported/js/own.js': EXPORTED,
    [HARNESS]: EXPORTED,
  })
  // b.html qualifies by the content of its script, A.htm by naming the shipped harness without
  // having a registry.
  expect(pendingCanvases(root)).toEqual(['A.htm', 'b.html'])
  expect(pendingCanvases(join(root, 'nowhere'))).toEqual([])
  // The shipped path is excluded before its content is looked at, even though it holds the export
  // text here.
  expect(isClaudeHarnessFile(root, HARNESS)).toBe(false)
  // The first call overwrites the differing copy; the second finds equal text and writes nothing.
  expect([refreshCanvasHarness(root, 'shipped'), refreshCanvasHarness(root, 'shipped')]).toEqual([
    true,
    false,
  ])
  expect(refreshCanvasHarness(tree({}), 'shipped')).toBe(false)
})
