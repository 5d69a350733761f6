// The script bundler, loaded on first use, and the way its engine is kept warm.
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import path from 'node:path'
import type { BuildContext, BuildOptions, BuildResult, Plugin, TransformOptions } from 'esbuild'

const application = createRequire(import.meta.url)
const engine = (): typeof import('esbuild') => application('esbuild')

export const build: typeof import('esbuild').build = options => engine().build(options)
export const transformSync = (code: string, options?: TransformOptions) =>
  engine().transformSync(code, options)

/** Resolves and reads modules in this process, for a bundle of the application's own packages. */
export const hostModules = (): Plugin => ({
  name: 'quorvane-host-modules',
  setup({ onResolve, onLoad }) {
    onResolve({ filter: /.*/ }, ({ path: specifier, resolveDir }) => ({
      path: createRequire(path.join(resolveDir, 'index.js')).resolve(specifier),
    }))
    onLoad({ filter: /.*/ }, ({ path: file }) => ({
      contents: readFileSync(file),
      loader: 'js',
      resolveDir: path.dirname(file),
    }))
  },
})

type InMemory = BuildOptions & { write: false; metafile: true }

/**
 * Builds with the same options over and over. A kept context remembers the syntax trees of files that did not change,
 * which for a screen is the whole component runtime. A context takes one build at a time, so a few stand side by side.
 */
export function keptBuilder<Job>(
  optionsFor: (current: () => Job) => InMemory,
  { atOnce, buildsPerContext, restAfter }: { atOnce: number; buildsPerContext: number; restAfter: number },
) {
  interface Bench {
    context: BuildContext<InMemory>
    job?: Job
    builds: number
  }
  const idle: Bench[] = []
  const waiting: (() => void)[] = []
  let busy = 0
  let rest: NodeJS.Timeout | undefined

  // An open context holds memory, and holds the process open.
  function restSoon(): void {
    clearTimeout(rest)
    rest = setTimeout(() => {
      for (const { context } of idle.splice(0)) void context.dispose()
    }, restAfter).unref()
  }

  async function bench(): Promise<Bench> {
    const kept = idle.pop()
    if (kept) return kept
    const made: Partial<Bench> = { builds: 0 }
    made.context = await engine().context(optionsFor(() => made.job!))
    return made as Bench
  }

  return async function run(job: Job): Promise<BuildResult<InMemory>> {
    if (busy >= atOnce) await new Promise<void>(resolve => waiting.push(resolve))
    else busy++
    try {
      const used = await bench()
      used.job = job
      try {
        return await used.context.rebuild()
      } finally {
        used.job = undefined
        // Trees of files long gone are dropped with their context.
        if (++used.builds < buildsPerContext) idle.push(used)
        else void used.context.dispose()
        restSoon()
      }
    } finally {
      const next = waiting.shift()
      if (next) next()
      else busy--
    }
  }
}
