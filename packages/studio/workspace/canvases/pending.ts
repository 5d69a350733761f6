import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { topLevelPages } from '../screens/sources.ts'
import { HARNESS_SCRIPT_PATH } from './canvas-mode.ts'
import {
  fileStamp,
  importedScriptFile,
  importedScriptSources,
  isClaudeHarnessFile,
} from './imported-scripts.ts'
import { readCanvasRegistry, registryPath } from './registry.ts'

const answers = new Map<string, { stamp: string; isPending: boolean }>()

/** The top-level pages whose artboards the founder can still have split into screens. */
export function pendingCanvases(workspaceRoot: string): string[] {
  try {
    return topLevelPages(workspaceRoot).filter(fileName => isPending(workspaceRoot, fileName))
  } catch {
    return []
  }
}

/** Asked with every project summary, so an answer stands until the page, a script or the registry changes. */
function isPending(workspaceRoot: string, fileName: string): boolean {
  const path = join(workspaceRoot, fileName)
  let scripts: string[]
  try {
    scripts = importedScriptSources(readFileSync(path, 'utf8'))
  } catch {
    return false
  }
  const stamp = [
    path,
    ...scripts.map(script => importedScriptFile(workspaceRoot, script)),
    registryPath(workspaceRoot, fileName),
  ]
    .map(fileStamp)
    .join('|')
  const known = answers.get(path)
  if (known?.stamp === stamp) return known.isPending
  const isPending =
    scripts.some(script => isClaudeHarnessFile(workspaceRoot, script)) ||
    (scripts.includes(HARNESS_SCRIPT_PATH) && !readCanvasRegistry(workspaceRoot, fileName))
  answers.set(path, { stamp, isPending })
  return isPending
}

/** Gives an older project the shipped harness; answers whether its copy was replaced. */
export function refreshCanvasHarness(workspaceRoot: string, harness: string): boolean {
  const path = importedScriptFile(workspaceRoot, HARNESS_SCRIPT_PATH)
  if (!path) return false
  try {
    if (readFileSync(path, 'utf8') === harness) return false
  } catch {
    return false
  }
  writeFileSync(path, harness)
  return true
}
