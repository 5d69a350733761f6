// The first half of an import: everything is read and rewritten before anything is written.
import { hostFolderTag } from '../bundle/html-screen.ts'
import { insertFirstInHead, scanTags } from '../html/tags.ts'
import { installCanvasHarness } from './canvas-page.ts'
import type { ExportFolder } from './export-folder.ts'
import { listExportPages, screenStem } from './export-folder.ts'
import { externalizePageScripts } from './page-scripts.ts'
import { installReactShim, reactGlobalShim, SHIM_FILE } from './react-shim.ts'
import { baseOf, withoutUnsavedSizes } from './references.ts'
import { createScriptStore, type ScriptStore } from './script-store.ts'
import { extractGoogleFontLinks } from './web-fonts.ts'

export interface ImportedPage {
  fileName: string
  html: string
  canvas: boolean
}

export interface ImportedPages {
  pages: ImportedPage[]
  scripts: ScriptStore
  /** Script files of the export that no page reads any more. */
  handled: Set<string>
  fontUrls: string[]
}

export async function importPages(folder: ExportFolder, warnings: string[]): Promise<ImportedPages> {
  const fileNames = listExportPages(folder.root)
  if (!fileNames.length) throw new Error('No HTML pages found at the top of the export folder')
  const texts = new Map(fileNames.map(name => [name, folder.read(name).toString('utf8')]))
  folder.base = baseOf(folder, [...texts.values()])
  const scripts = createScriptStore()
  const handled = new Set<string>()
  const fontUrls: string[] = []
  const pages: ImportedPage[] = []
  let needsReact = false
  for (const [fileName, text] of texts) {
    const fonts = extractGoogleFontLinks(withoutUnsavedSizes(text, folder))
    fontUrls.push(...fonts.cssUrls)
    const page = await externalizePageScripts(
      fonts.html,
      folder.readText,
      scripts,
      screenStem(fileName),
    ).catch(error => {
      throw new Error(`${fileName}: ${(error instanceof Error && error.message) || 'preprocessing failed'}`)
    })
    // Pages of one site name the same scripts and styles.
    const own = [...remoteStyles(page.html), ...page.warnings]
    warnings.push(...own.filter(warning => !warnings.includes(warning)))
    for (const path of page.handled) handled.add(path)
    needsReact ||= page.needsReact
    const withRuntime = page.needsReact ? installReactShim(page.html) : page.html
    const placed = folder.base ? insertFirstInHead(withRuntime, hostFolderTag(folder.base)) : withRuntime
    const html = page.canvas ? installCanvasHarness(placed) : placed
    pages.push({ fileName, html, canvas: page.canvas })
  }
  if (needsReact) scripts.files.set(SHIM_FILE, await reactGlobalShim())
  return { pages, scripts, handled, fontUrls }
}

/** Without them the page may look like none of its own. */
function* remoteStyles(html: string): Generator<string> {
  for (const tag of scanTags(html)) {
    const address =
      tag.name === 'link' && /\bstylesheet\b/i.test(tag.attribute('rel') ?? '') && tag.attribute('href')
    if (address && /^\s*(https?:)?\/\//i.test(address))
      yield `Left out remote style sheet (the studio blocks the network): ${address.slice(0, 100)}`
  }
}
