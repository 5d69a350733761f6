/*
 * Decides for esbuild what each import of a screen turns into and which text a module has. An
 * import first goes through resolveImport, which answers with a real path, a virtual namespace or
 * an external address. For what isn't external, loadModule then supplies the contents or leaves
 * the reading to esbuild. Both ask current() anew at each call, so the plugin works on the build
 * that is under way at that moment. Files that the document will refer to by address are noted in
 * that build's assets on the way.
 */
import { readFileSync } from 'node:fs'
import path from 'node:path'
import type { OnLoadArgs, OnLoadResult, OnResolveArgs, OnResolveResult, Plugin } from 'esbuild'
import { entryAt } from '../workspace/files/durable.ts'
import { VIRTUAL_ENTRY } from './bundle-error.ts'
import { iconModule, iconPackageEntry } from './icon-module.ts'
import {
  isBinaryAsset,
  isInlineFont,
  isScriptEntry,
  loaderFor,
  MAX_BINARY_FILE_BYTES,
} from './module-kinds.ts'
import type { ModulePolicy } from './module-policy.ts'
import { isForbiddenSpecifier, resolveModule, trustedPackageOf } from './resolve-module.ts'
import { isInside } from './source-path.ts'
import { runnable } from './source-stamp.ts'

const ENTRY = 'quorvane-entry'
const ICONS = 'quorvane-lucide'

/** One build under way: its policy and the files that its document refers to by address, with their sizes. */
export interface BuildInProgress {
  policy: ModulePolicy
  assets: Map<string, number>
}

export const modulePolicyPlugin = (current: () => BuildInProgress): Plugin => ({
  name: 'quorvane-studio-module-policy',
  setup({ onResolve, onLoad }) {
    onResolve({ filter: /.*/ }, args => asFinding(() => resolveImport(current(), args)))
    onLoad({ filter: /.*/ }, args => asFinding(() => loadModule(current(), args)))
  },
})

/** A refusal as plain text: a thrown error would carry the stack, with paths of this machine. */
function asFinding<Result extends OnResolveResult | OnLoadResult | undefined>(
  hook: () => Result,
): Result | { errors: { text: string }[] } {
  try {
    return hook()
  } catch (error) {
    return { errors: [{ text: error instanceof Error ? error.message : String(error) }] }
  }
}

function resolveImport(
  build: BuildInProgress,
  { path: specifier, kind, resolveDir }: OnResolveArgs,
): OnResolveResult {
  if (specifier === VIRTUAL_ENTRY) return { path: specifier, namespace: ENTRY }
  if (kind === 'entry-point') return { path: specifier }
  const ofStylesheet = kind === 'url-token' || kind === 'import-rule'
  // A gradient of the same page, or an image written out in the stylesheet, reads no file.
  if (kind === 'url-token' && /^(?:#|data:)/.test(specifier)) return { path: specifier, external: true }
  // The package name leads to a generated module instead of the package's own index.
  if (specifier === 'lucide-react') return { path: specifier, namespace: ICONS, sideEffects: false }
  // Stylesheets name their neighbours without a leading "./".
  const relative = ofStylesheet && !specifier.startsWith('.') && !isForbiddenSpecifier(specifier)
  // In a stylesheet img/a.png becomes ./img/a.png. A forbidden form such as /img/a.png stays as it
  // is, so that resolveModule refuses it; with "./" in front it would be looked up below the
  // folder.
  const file = resolveModule(build.policy, relative ? `./${specifier}` : specifier, resolveDir)
  // External leaves the address in the stylesheet and keeps esbuild from loading the file. Inline
  // fonts go on to loadModule.
  if (kind === 'url-token' && isBinaryAsset(file) && !isInlineFont(file))
    return { path: recordAsset(build, file), external: true }
  const icons = build.policy.trustedRoots.get('lucide-react')
  // For undefined esbuild judges by itself; false would let it drop a project module that is
  // imported for its effects alone.
  return { path: file, sideEffects: icons && isInside(icons, file) ? false : undefined }
}

function loadModule(build: BuildInProgress, { path: file, namespace }: OnLoadArgs): OnLoadResult | undefined {
  const { policy } = build
  if (namespace === ICONS) {
    const icons = policy.trustedRoots.get('lucide-react')
    if (!icons) throw new Error('Cannot resolve lucide-react')
    return {
      contents: iconModule(policy.workspaceRoot, icons),
      loader: 'js',
      resolveDir: path.dirname(iconPackageEntry(icons)),
    }
  }
  if (namespace === ENTRY)
    return { contents: policy.virtualSource, loader: 'tsx', resolveDir: policy.workspaceRoot }

  const module = { loader: loaderFor(file), resolveDir: path.dirname(file) }
  const prepared = file === policy.entryPath ? policy.entrySource : policy.extraSources.get(file)
  // Compared with undefined because an empty prepared text is a valid one too.
  if (prepared !== undefined) return { ...module, contents: prepared }
  // With undefined esbuild reads the file itself, so package code gets neither loop guards nor
  // stamps.
  if (trustedPackageOf(policy, file)) return undefined
  if (isBinaryAsset(file)) {
    if (entryAt(file)!.size > MAX_BINARY_FILE_BYTES) throw new Error('Studio binary asset exceeds 32 MiB')
    // An inline font is bundled as bytes. Other binaries become a text module, so importing a
    // picture gives its address as a string.
    return isInlineFont(file)
      ? { ...module, contents: readFileSync(file) }
      : { ...module, contents: recordAsset(build, file), loader: 'text' }
  }
  if (isScriptEntry(file) && !file.split(path.sep).includes('node_modules'))
    return {
      ...module,
      contents: runnable(policy.workspaceRoot, file, readFileSync(file, 'utf8'), policy.stampSource),
    }
  return undefined
}

/** Notes the file and answers its address, which the document's base element completes. */
function recordAsset({ policy, assets }: BuildInProgress, file: string): string {
  assets.set(file, entryAt(file)!.size)
  // With the entry screens/home.tsx, the file images/a b.png gives ../images/a%20b.png. Steps are
  // encoded one by one, or the slashes would be encoded as well.
  return path.relative(path.dirname(policy.entryPath), file).split(path.sep).map(encodeURIComponent).join('/')
}
