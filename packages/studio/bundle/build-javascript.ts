import path from 'node:path'
import type { BuildOptions, Message, Metafile, OutputFile } from 'esbuild'
import { COMPONENT_SCREEN_SCRIPT } from '../built-scripts/page-scripts.ts'
import { pathInside } from '../redaction/redact.ts'
import { BuildMemory } from '../workspace/files/build-memory.ts'
import { entryAt } from '../workspace/files/durable.ts'
import { sha256 } from '../workspace/files/hashed.ts'
import {
  BUNDLER_FOLDER,
  type BundleDiagnostic,
  bundleDiagnostics,
  VIRTUAL_ENTRY,
  WorkspaceBundleError,
} from './bundle-error.ts'
import { keptBuilder } from './kept-builder.ts'
import { inMiB, MAX_GRAPH_BYTES, MAX_GRAPH_FILES } from './module-kinds.ts'
import type { ModulePolicy } from './module-policy.ts'
import { type BuildInProgress, modulePolicyPlugin } from './module-policy-plugin.ts'
import { trustedPackageOf } from './resolve-module.ts'

export interface JavascriptBuild {
  javascript: string
  css: string
  inputPaths: string[]
  /** Everything that was read and what each of it imports, by the bundler's names. */
  inputs: Metafile['inputs']
  warnings: BundleDiagnostic[]
}

const VIRTUAL_MODULE = /^quorvane-(?:entry|lucide):/

export const buildOptions = (current: () => BuildInProgress) =>
  ({
    absWorkingDir: BUNDLER_FOLDER,
    bundle: true,
    write: false,
    metafile: true,
    platform: 'browser',
    format: 'iife',
    target: 'chrome140',
    logLevel: 'silent',
    jsx: 'automatic',
    treeShaking: true,
    minify: true,
    // The runtime's findings speak of components by their names.
    keepNames: true,
    define: {
      // In this form the component runtime says in sentences what is wrong with a screen.
      'process.env.NODE_ENV': '"development"',
      // It would recommend its browser extension in every document.
      __REACT_DEVTOOLS_GLOBAL_HOOK__: '{ "isDisabled": true }',
    },
    legalComments: 'none',
    // Before any module of the screen runs.
    banner: { js: COMPONENT_SCREEN_SCRIPT },
    // A project's own compiler settings could point outside it.
    tsconfigRaw: {},
    outdir: '/quorvane-preview',
    plugins: [modulePolicyPlugin(current)],
  }) satisfies BuildOptions

const runBuild = keptBuilder(
  (current: () => BuildInProgress) => ({
    ...buildOptions(current),
    entryPoints: [VIRTUAL_ENTRY],
    entryNames: 'bundle',
    assetNames: 'asset',
  }),
  { atOnce: 4, buildsPerContext: 200, restAfter: 5_000 },
)

const remembered = new BuildMemory<JavascriptBuild>(64 * 1024 * 1024)

/** The same answer, unchanged, as long as nothing that it was built from has changed. */
export async function buildJavascript(policy: ModulePolicy): Promise<JavascriptBuild> {
  const { entryPath, entrySource, extraSources, stampSource, virtualSource, workspaceRoot } = policy
  const key = sha256(
    JSON.stringify([workspaceRoot, entryPath, entrySource, virtualSource, [...extraSources], stampSource]),
  )
  const known = remembered.recall(key)
  if (known) return known
  const startedAt = Date.now()
  const built = await buildAnew(policy)
  // The entry's own text is in the key, so its screen is remembered from the moment of an edit on.
  const ownFiles = built.inputPaths
    .map(file => path.join(workspaceRoot, file))
    .filter(file => file !== entryPath && entryAt(file))
  remembered.keep(key, startedAt, ownFiles, built, built.javascript.length + built.css.length)
  return built
}

async function buildAnew(policy: ModulePolicy): Promise<JavascriptBuild> {
  const assets: BuildInProgress['assets'] = new Map()
  const result = await runBuild({ policy, assets }).catch((error: { errors?: Message[] }) => {
    const diagnostics = bundleDiagnostics(error.errors ?? [], policy.workspaceRoot)
    const first = diagnostics[0] ? `: ${diagnostics[0].message}` : ''
    throw new WorkspaceBundleError(`Workspace bundle failed${first}`, diagnostics)
  })
  const inputs = inputsOf(result.metafile)
  checkGraphSize(inputs, assets)
  return {
    ...outputTexts(result.outputFiles),
    inputPaths: inputPaths(policy, inputs, assets),
    inputs,
    warnings: bundleDiagnostics(result.warnings, policy.workspaceRoot),
  }
}

/** Icons that only other screens name were read, but are no part of this one. */
function inputsOf({ inputs, outputs }: Metafile): Metafile['inputs'] {
  const used = new Set(Object.values(outputs).flatMap(output => Object.keys(output.inputs)))
  return Object.fromEntries(
    Object.entries(inputs).filter(
      ([name]) => used.has(name) || !/lucide-react\/dist\/esm\/icons\//.test(name),
    ),
  )
}

function checkGraphSize(inputs: Metafile['inputs'], assets: BuildInProgress['assets']): void {
  const files = Object.values(inputs)
  if (files.length > MAX_GRAPH_FILES)
    throw new WorkspaceBundleError(`Studio module graph exceeds ${MAX_GRAPH_FILES} files`)
  const bytes = [...files.map(input => input.bytes), ...assets.values()].reduce((sum, size) => sum + size, 0)
  if (bytes > MAX_GRAPH_BYTES)
    throw new WorkspaceBundleError(`Studio module graph exceeds ${inMiB(MAX_GRAPH_BYTES)} MiB`)
}

function outputTexts(outputs: OutputFile[]) {
  const scripts = outputs.filter(file => file.path.endsWith('.js'))
  const styles = outputs.filter(file => file.path.endsWith('.css'))
  if (scripts.length !== 1 || styles.length > 1 || outputs.length !== scripts.length + styles.length)
    throw new WorkspaceBundleError('Unexpected duplicate Studio build outputs')
  return { javascript: scripts[0]!.text, css: styles[0]?.text ?? '' }
}

function inputPaths(
  policy: ModulePolicy,
  inputs: Metafile['inputs'],
  assets: BuildInProgress['assets'],
): string[] {
  const paths = new Set<string>()
  for (const name of [...Object.keys(inputs), ...assets.keys()]) {
    if (VIRTUAL_MODULE.test(name)) continue
    const file = path.resolve(BUNDLER_FOLDER, name)
    const own = pathInside(policy.workspaceRoot, file)
    if (own !== null) {
      paths.add(own)
      continue
    }
    const [packageName, root] = trustedPackageOf(policy, file) ?? []
    if (packageName && root) paths.add(`${packageName}/${pathInside(root, file)}`)
  }
  return [...paths].sort()
}
