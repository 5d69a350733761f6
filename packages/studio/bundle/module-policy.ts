// What one build may read. Made fresh for every build, because the working tree changes between builds.
import { readFileSync } from 'node:fs'
import path from 'node:path'
import { pathToFileURL } from 'node:url'
import { entryAt } from '../workspace/files/durable.ts'
import { WorkspaceBundleError } from './bundle-error.ts'
import { MAX_FILE_BYTES } from './module-kinds.ts'
import { isSelfMounted, prepareModuleSource } from './module-source.ts'
import { assertNoWorkspaceSymlinks, isInside, validateSourcePath, workspaceRoots } from './source-path.ts'
import { runnable } from './source-stamp.ts'
import { trustedPackageRoots } from './trusted-packages.ts'

export interface ModulePolicy {
  workspaceRoot: string
  workspaceRealRoot: string
  /** Package name to the real folder of its manifest. */
  trustedRoots: Map<string, string>
  entryPath: string
  entrySource: string
  /** The module that starts the document. */
  virtualSource: string
  /** Prepared module texts served from memory, by absolute path. */
  extraSources: Map<string, string>
  stampSource: boolean
}

export function makeModulePolicy(
  workspaceRoot: string,
  sourcePath: string,
  stampSource = false,
): ModulePolicy {
  validateSourcePath(sourcePath)
  const { absoluteRoot, workspaceRealRoot } = workspaceRoots(workspaceRoot)
  const entryPath = path.join(absoluteRoot, sourcePath)
  if (!isInside(absoluteRoot, entryPath)) throw new WorkspaceBundleError('Invalid workspace source path')
  assertNoWorkspaceSymlinks(absoluteRoot, entryPath)
  if (!entryAt(entryPath)?.isFile())
    throw new WorkspaceBundleError('Workspace source file not found', [
      { file: sourcePath, line: 0, column: 0, message: 'Source file not found' },
    ])
  const source = readModuleText(entryPath)
  return {
    workspaceRoot: absoluteRoot,
    workspaceRealRoot,
    trustedRoots: trustedPackageRoots(),
    entryPath,
    entrySource: prepareModuleSource(sourcePath, runnable(absoluteRoot, entryPath, source, stampSource)),
    virtualSource: isSelfMounted(source)
      ? `import ${JSON.stringify(`./${sourcePath}`)}`
      : mountModule(`./${sourcePath}`),
    extraSources: new Map(),
    stampSource,
  }
}

/** The file address of the entry's folder, which relative asset addresses start from. */
export const baseHrefOf = ({ entryPath }: ModulePolicy): string =>
  pathToFileURL(path.dirname(entryPath) + path.sep).href

export function readModuleText(file: string): string {
  if (entryAt(file)!.size > MAX_FILE_BYTES) throw new WorkspaceBundleError('Studio module exceeds 10 MiB')
  return readFileSync(file, 'utf8')
}

const mountModule = (specifier: string) => `import { createElement } from 'react'
import { createRoot } from 'react-dom/client'
import Screen from ${JSON.stringify(specifier)}
const root = document.getElementById('root')
if (!root) throw new Error('Quorvane preview root is missing')
createRoot(root).render(createElement(Screen))
`
