// Imported pages are untrusted: a script reference must not lead to a file outside the imported scripts.
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { scanTags } from '../../html/tags.ts'
import { entryAt } from '../files/durable.ts'
import { symlinkSafeContainedPath } from '../store/contained-path.ts'
import { HARNESS_SCRIPT_PATH } from './canvas-mode.ts'

const FOLDER = '_imported/js/'

/** The imported scripts that a page references, each once, in order. */
export const importedScriptSources = (html: string): string[] => [
  ...new Set(
    [...scanTags(html)]
      .filter(tag => tag.kind === 'start' && tag.name === 'script')
      .map(tag => tag.attribute('src') ?? '')
      .filter(source => source.startsWith(FOLDER)),
  ),
]

/** The script's file, or nothing when it is missing, a link, no regular file or somewhere else. */
export function importedScriptFile(workspaceRoot: string, scriptPath: string): string | undefined {
  if (!scriptPath.startsWith(FOLDER)) return undefined
  try {
    const folder = join(workspaceRoot, FOLDER)
    const path = symlinkSafeContainedPath(workspaceRoot, folder, [scriptPath.slice(FOLDER.length)])
    return entryAt(path)?.isFile() ? path : undefined
  } catch {
    return undefined
  }
}

/** The modification time and size of a file, by which cached answers about it stand or fall. */
export function fileStamp(path: string | undefined): string {
  try {
    const entry = path && entryAt(path)
    return entry ? `${entry.mtimeMs}:${entry.size}` : 'missing'
  } catch {
    return 'missing'
  }
}

/** Whether a script is the export tool's own canvas harness. */
export const isClaudeDesignHarness = (source: string): boolean =>
  ['function DesignCanvas(', 'DCArtboard', 'Object.assign(window'].every(mark => source.includes(mark))

const recognised = new Map<string, { stamp: string; isHarness: boolean }>()

export function isClaudeHarnessFile(workspaceRoot: string, scriptPath: string): boolean {
  const path = scriptPath === HARNESS_SCRIPT_PATH ? undefined : importedScriptFile(workspaceRoot, scriptPath)
  if (!path) return false
  const stamp = fileStamp(path)
  const known = recognised.get(path)
  if (known?.stamp === stamp) return known.isHarness
  try {
    const isHarness = isClaudeDesignHarness(readFileSync(path, 'utf8'))
    recognised.set(path, { stamp, isHarness })
    return isHarness
  } catch {
    return false
  }
}
