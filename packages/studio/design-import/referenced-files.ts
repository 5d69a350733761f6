import { posix } from 'node:path'
import { PAGES_FILE } from '../workspace/pages/page-manifest.ts'
import { type ExportFolder, placeInTree } from './export-folder.ts'
import { type optimizeOversizedRaster, RASTER_EXTENSIONS } from './raster.ts'

const MIB = 1024 * 1024
export const MAX_CHECKPOINT_FILE_BYTES = 10 * MIB
const MAX_RASTER_SOURCE_BYTES = 128 * MIB

export const inMegabytes = (bytes: number) => Math.round(bytes / MIB)

export interface ReferencedFile {
  /** As its page names it. */
  path: string
  /** Where it goes in the working tree. */
  place: string
  bytes: number
  read(): Uint8Array
}

/** What of the referenced files comes along, heaviest first; pictures that are too large are made to fit. */
export async function gatherReferencedFiles(
  folder: ExportFolder,
  paths: readonly string[],
  optimizeRaster: typeof optimizeOversizedRaster,
  warnings: string[],
): Promise<ReferencedFile[]> {
  const present = new Map<string, ReferencedFile>()
  const missing: string[] = []
  for (const path of paths) {
    const place = placeInTree(path)
    const bytes = folder.sizeOf(path)
    if (place === undefined || bytes === undefined) missing.push(path)
    else present.set(place, { path, place, bytes, read: () => folder.read(path) })
  }
  if (missing.length)
    warnings.push(`${missing.length} referenced file(s) not present in the export (first: ${missing[0]})`)
  if (present.delete(PAGES_FILE))
    warnings.push(`Skipped ${PAGES_FILE}: the studio keeps its own file under this name.`)

  const files: ReferencedFile[] = []
  for (const file of present.values()) {
    const kept = await fitting(file, optimizeRaster, warnings)
    if (kept) files.push(kept)
  }
  return files.sort((a, b) => b.bytes - a.bytes)
}

async function fitting(
  file: ReferencedFile,
  optimizeRaster: typeof optimizeOversizedRaster,
  warnings: string[],
): Promise<ReferencedFile | undefined> {
  const { path, bytes } = file
  if (bytes <= MAX_CHECKPOINT_FILE_BYTES) return file
  const extension = posix.extname(path).toLowerCase()
  if (RASTER_EXTENSIONS.includes(extension) && bytes <= MAX_RASTER_SOURCE_BYTES) {
    const input = { bytes: file.read(), extension, maxBytes: MAX_CHECKPOINT_FILE_BYTES }
    const smaller = await optimizeRaster(input).catch(() => undefined)
    if (smaller && smaller.length <= MAX_CHECKPOINT_FILE_BYTES) {
      const [before, after] = [bytes, smaller.length].map(inMegabytes)
      warnings.push(`Optimized ${path} from ${before}MB to ${after}MB for the checkpoint.`)
      return { ...file, bytes: smaller.length, read: () => smaller }
    }
  }
  warnings.push(`Skipped ${path} (${inMegabytes(bytes)}MB) — over the checkpoint's 10MB per-file cap.`)
  return undefined
}
