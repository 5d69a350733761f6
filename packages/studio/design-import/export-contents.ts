/*
 * Collects everything an import is going to write and holds it in memory, so that a refusal for
 * size comes before anything is stored. Pages and scripts are imported first, because the files to
 * gather are found from the references in them. Fonts and referenced files follow, then the texts
 * are put together by path and the total is measured. Problems that need not stop the import are
 * added to the caller's list of warnings.
 */
import { posix } from 'node:path'
import { CANVAS_STATE_FILE } from '../workspace/canvases/canvas-state.ts'
import { sumBytes } from '../workspace/checkpoints/record.ts'
import type { ExportFolder } from './export-folder.ts'
import { type ImportedPages, importPages } from './import-pages.ts'
import type { optimizeOversizedRaster } from './raster.ts'
import {
  gatherReferencedFiles,
  inMegabytes,
  MAX_CHECKPOINT_FILE_BYTES,
  type ReferencedFile,
} from './referenced-files.ts'
import { References } from './references.ts'
import { buildImportedFontsCss, FONTS_FILE, type FontFetcher } from './web-fonts.ts'

const RULES_FILE = 'CLAUDE.md'
const MAX_IMPORT_BYTES = 40 * 1024 * 1024

/** What an import will write, whole and within its bounds before anything is written. */
export interface ExportContents extends ImportedPages {
  /** Working-tree path to contents, but for the files that the pages refer to. */
  texts: Map<string, string | Uint8Array>
  files: ReferencedFile[]
  /** The saved canvas arrangement. */
  state: unknown
  /**
   * Counts the referenced files and the texts, but neither the canvas arrangement nor the second
   * copy of the pages.
   */
  bytes: number
}

export async function readExport(
  folder: ExportFolder,
  options: { fetch?: FontFetcher; optimizeRaster: typeof optimizeOversizedRaster },
  warnings: string[],
): Promise<ExportContents> {
  const imported = await importPages(folder, warnings)
  const { pages, scripts, handled } = imported
  const texts = new Map<string, string | Uint8Array>()
  // A file that the export lacks is skipped without a warning. The second argument stores it under
  // another path than the one it is read from.
  const keep = (path: string, place = path) => {
    if (folder.sizeOf(path) !== undefined) texts.set(place, folder.read(path))
  }

  const hasCanvas = pages.some(page => page.canvas)
  if (hasCanvas) keep(CANVAS_STATE_FILE)
  // Without a canvas page the arrangement was not kept above, so the state is undefined even if
  // the export has such a file.
  const state = arrangementIn(texts.get(CANVAS_STATE_FILE), warnings)
  const arrangementBytes = texts.get(CANVAS_STATE_FILE)?.length ?? 0

  // All pages and scripts have to be noted before `close` is asked for the paths. Handled sources
  // are then taken out, since they are stored separately below.
  const references = new References(folder)
  for (const { fileName, html } of pages) references.note(html, fileName)
  for (const script of scripts.files.values()) references.note(script)
  const paths = references.close(MAX_CHECKPOINT_FILE_BYTES).filter(path => !handled.has(path))

  const fonts = await fontsFor(imported.fontUrls, options.fetch, warnings)
  const files = await gatherReferencedFiles(folder, paths, options.optimizeRaster, warnings)

  for (const { fileName, html } of pages) texts.set(fileName, html)
  if (fonts !== undefined) texts.set(FONTS_FILE, fonts)
  for (const [path, script] of scripts.files) texts.set(path, script)
  keep(RULES_FILE)
  // The sources that the import has dealt with are kept as they were under a folder of their own,
  // where the brief sends authors to read them. Normalizing turns ./ui/../card.jsx into card.jsx.
  for (const path of handled) keep(path, `_imported/src/${posix.normalize(path)}`)

  // The arrangement is among the texts, so its size is taken off again.
  const bytes = sumBytes(files) + sum([...texts.values()].map(size)) - arrangementBytes
  // The documents of the checkpoint hold the pages once more.
  const needed = bytes + sum(pages.map(page => size(page.html)))
  // Pages of 10MB beside 21MB of other contents make 31MB of files but need 41MB, which is over
  // the limit.
  if (needed > MAX_IMPORT_BYTES) {
    // The first five are named as the heaviest without sorting here, so the message relies on the
    // files arriving largest first.
    const heaviest = files.slice(0, 5).map(file => `${file.path} (${Math.round(file.bytes / 1024)}KB)`)
    throw new Error(
      `Export references ${inMegabytes(needed)}MB — over the 40MB checkpoint budget. Heaviest: ${heaviest.join(', ')}`,
    )
  }
  return { ...imported, texts, files, state, bytes }
}

/**
 * A string's length counts UTF-16 units, not bytes: é has length 1 but takes 2 bytes in UTF-8.
 */
const size = (contents: string | Uint8Array): number =>
  typeof contents === 'string' ? Buffer.byteLength(contents) : contents.length

const sum = (numbers: number[]): number => numbers.reduce((total, number) => total + number, 0)

function arrangementIn(file: string | Uint8Array | undefined, warnings: string[]): unknown {
  if (file === undefined) return undefined
  try {
    // `Buffer.from` takes text and bytes alike. A damaged arrangement costs a warning and not the
    // import.
    return JSON.parse(Buffer.from(file).toString('utf8'))
  } catch {
    warnings.push(`${CANVAS_STATE_FILE} could not be read; artboards keep their source order and labels.`)
    return undefined
  }
}

/** Nothing when no page links web fonts; an empty stylesheet when none could be had, since the pages link it. */
async function fontsFor(
  urls: readonly string[],
  fetcher: FontFetcher | undefined,
  warnings: string[],
): Promise<string | undefined> {
  if (!urls.length) return undefined
  if (!fetcher) {
    warnings.push('Google Fonts links found but no fetcher available — pages fall back to system fonts.')
    return ''
  }
  const fonts = await buildImportedFontsCss(urls, fetcher)
  warnings.push(...fonts.warnings)
  return fonts.css
}
