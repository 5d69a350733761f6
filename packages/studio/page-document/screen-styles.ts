// Screens of one page share a document but not their styles: a rule of one must not dress another. So every
// stylesheet that a screen imports is kept apart, and shared by those screens alone that import it.
import path from 'node:path'
import type { Metafile } from 'esbuild'
import { buildOptions } from '../bundle/build-javascript.ts'
import { BUNDLER_FOLDER } from '../bundle/bundle-error.ts'
import { build } from '../bundle/bundler.ts'
import type { ModulePolicy } from '../bundle/module-policy.ts'
import { BuildMemory } from '../workspace/files/build-memory.ts'

type Inputs = Metafile['inputs']

export interface ScreenStyles {
  styles: string[]
  /** The numbers of a screen module's stylesheets, in the order in which it imports them. */
  stylesOf(module: string): number[]
}

export async function buildScreenStyles(policy: ModulePolicy, inputs: Inputs): Promise<ScreenStyles> {
  const fileOf = (name: string) => path.resolve(BUNDLER_FOLDER, name)
  const imported = new Set(
    Object.values(inputs).flatMap(({ imports }) =>
      imports.filter(isStylesheetImport).map(found => found.path),
    ),
  )
  const files = [...imported].map(fileOf)
  const nameOf = new Map(Object.keys(inputs).map(name => [fileOf(name), name]))
  return {
    styles: files.length ? await stylesheetTexts(policy, files) : [],
    stylesOf: module =>
      stylesheetsFrom(inputs, nameOf.get(module)).map(stylesheet => files.indexOf(fileOf(stylesheet))),
  }
}

// What a stylesheet imports itself ("import-rule") belongs to its text.
const isStylesheetImport = ({ path: file, kind, external }: Inputs[string]['imports'][number]) =>
  !external && kind !== 'import-rule' && kind !== 'url-token' && file.endsWith('.css')

function stylesheetsFrom(inputs: Inputs, module: string | undefined): string[] {
  const found = new Set<string>()
  const seen = new Set<string>()
  const visit = (name: string) => {
    if (seen.has(name)) return
    seen.add(name)
    for (const imported of inputs[name]?.imports ?? []) {
      if (isStylesheetImport(imported)) found.add(imported.path)
      else if (!imported.external) visit(imported.path)
    }
  }
  if (module) visit(module)
  return [...found]
}

const remembered = new BuildMemory<string[]>(16 * 1024 * 1024)

async function stylesheetTexts(policy: ModulePolicy, files: string[]): Promise<string[]> {
  const key = JSON.stringify([policy.workspaceRoot, files])
  const known = remembered.recall(key)
  if (known) return known
  const startedAt = Date.now()
  const job = { policy, assets: new Map<string, number>() }
  const { metafile, outputFiles } = await build({
    ...buildOptions(() => job),
    entryPoints: files.map((file, number) => ({ in: file, out: String(number) })),
  })
  const outputs = new Map(outputFiles.map(output => [path.basename(output.path), output.text]))
  const texts = files.map((_, number) => outputs.get(`${number}.css`) ?? '')
  const read = [...Object.keys(metafile.inputs), ...job.assets.keys()].map(name =>
    path.resolve(BUNDLER_FOLDER, name),
  )
  remembered.keep(key, startedAt, read, texts, texts.join('').length)
  return texts
}
