// Whatever reads text from outside takes time in proportion to it: half a megabyte of any of these texts once froze
// the application for seconds or for good. A new reader or a new kind of text is one line.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, describe, expect, test } from 'vitest'
import { normalizeHtmlDocument, refuseInPageCompiler, withHtmlScreenSupport } from './bundle/html-screen.ts'
import { isSelfMounted, prepareModuleSource } from './bundle/module-source.ts'
import { buildWorkspaceCanvasDocument } from './canvas-documents/secure-document.ts'
import { presentDeviceDocument } from './chrome/device-document.ts'
import { ExportFolder } from './design-import/export-folder.ts'
import { baseOf } from './design-import/references.ts'
import { screenNeeds } from './page-document/screen-needs.ts'
import { getHtmlAttribute } from './redaction/attribute.ts'
import { redactDiagnosticText } from './redaction/redact.ts'
import type { SourceReport } from './theme/conformance/appearance.ts'
import { analyseStylesheet } from './theme/conformance/source-analysis.ts'
import { hasDarkDesign } from './theme/dark-mode.ts'
import { applyColorMode, injectWorkspaceTheme } from './theme/runtime.ts'
import { validateTheme } from './theme/stylesheet.ts'
import { cssSpecifiers } from './theme-reading/specifiers.ts'
import { injectCanvasMode } from './workspace/canvases/canvas-mode.ts'
import { importedScriptSources } from './workspace/canvases/imported-scripts.ts'
import { markedBaseLocations } from './workspace/projections/marked-base.ts'

const LENGTH = 480_000
const PIECES = [
  '<script ',
  '<script src="',
  '<script><!--<script>',
  '<script></script ',
  '<link ',
  '<svg>',
  '</p><svg>',
  '<title></titl',
  '<!--',
  '</',
  ' ',
  'a ',
  'a=',
  'a/',
  '/*',
  '{a:',
  'var(--a,',
  'html{',
  '@media ',
  'data:a/b;',
  '"a.',
  'import ',
  'export {',
  '[',
  '[a](',
  'var(--color-a)--color-',
  '\n',
  '\r',
  '@import url(a',
  '0',
]
const TEXTS = [
  ...PIECES.map(piece => [piece, piece.repeat(LENGTH / piece.length)] as const),
  ...['<html', '@import url('].map(
    start => [`${start} with blanks`, `${start} ${' '.repeat(LENGTH)}x>`] as const,
  ),
]

const folder = mkdtempSync(join(tmpdir(), 'hostile-'))
afterAll(() => rmSync(folder, { recursive: true }))

const report = (): SourceReport => ({
  contract: { variables: new Set(), classes: new Set() },
  knownUses: 0,
  findings: [],
})
const READERS: Record<string, (text: string) => unknown> = {
  'the scripts of an imported page': importedScriptSources,
  'the place of the canvas mode': text => injectCanvasMode(text, { artboard: 's/a' }),
  'the paths of an imported page': text =>
    baseOf(
      new ExportFolder(folder),
      [text, ...text.match(/.{1,4000}/gs)!].map(path => `<img src="/${path}a.png">`),
    ),
  'the marked base': markedBaseLocations,
  'an HTML screen': text => {
    refuseInPageCompiler('a.html', text)
    return withHtmlScreenSupport(normalizeHtmlDocument(text, 'file:///a/'), 'screens/a.html')
  },
  'a canvas document': text => buildWorkspaceCanvasDocument(text),
  'a themed document': text => applyColorMode(injectWorkspaceTheme(text, { revision: 'r', css: '' }), 'dark'),
  'a document with a device': text =>
    presentDeviceDocument(text, { platform: 'ios' }, { width: 390, height: 844 }),
  'an attribute': text => getHtmlAttribute(text, 'href'),
  'a diagnostic': text => redactDiagnosticText(text),
  'a component': text => isSelfMounted(text) || prepareModuleSource('a.tsx', text),
  'what a component asks of its window': text => {
    writeFileSync(join(folder, 'a.tsx'), text)
    screenNeeds(folder, join(folder, 'a.tsx'))
  },
  'a stylesheet': text => analyseStylesheet(report(), text),
  'the imports of a stylesheet': cssSpecifiers,
  'a declaration': text => analyseStylesheet(report(), `p{color:${text}`),
  'a dark design': hasDarkDesign,
  'a theme': validateTheme,
}

describe.each(Object.entries(READERS))('%s', (_, read) => {
  test.each(TEXTS)('is read at once from many %j', (_, text) => {
    // The processor's own time: a busy machine doesn't count.
    const start = process.cpuUsage()
    read(text)
    expect(process.cpuUsage(start).user / 1000).toBeLessThan(2000)
  })
})
