import type { BuildContext, BuildOptions, BuildResult } from 'esbuild'
import { engine } from './bundler.ts'

type InMemory = BuildOptions & { write: false; metafile: true }

/** Looks like any failed build to those who report it. */
class EngineLost extends Error {
  readonly errors = [
    { text: 'The bundler stopped while it read this source, which may be nested too deeply', location: null },
  ]
}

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
  let idle: Bench[] = []
  const waiting: (() => void)[] = []
  let busy = 0
  let rest: NodeJS.Timeout | undefined
  let retries: Promise<unknown> = Promise.resolve()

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

  async function build(job: Job): Promise<BuildResult<InMemory>> {
    // A new list for each start of the engine: a context does not outlive its own.
    const benches = idle
    try {
      const used = await bench()
      used.job = job
      try {
        return await used.context.rebuild()
      } finally {
        used.job = undefined
        // Trees of files long gone are dropped with their context.
        if (++used.builds < buildsPerContext) benches.push(used)
        else void used.context.dispose()
        restSoon()
      }
    } catch (error) {
      // Whatever is wrong with a source is listed; only a lost engine lists nothing.
      if ((error as Partial<EngineLost>).errors) throw error
      if (benches === idle) {
        idle = []
        await engine().stop()
      }
      throw new EngineLost()
    }
  }

  async function inTurn(job: Job): Promise<BuildResult<InMemory>> {
    if (busy >= atOnce) await new Promise<void>(resolve => waiting.push(resolve))
    else busy++
    try {
      return await build(job)
    } finally {
      const next = waiting.shift()
      if (next) next()
      else busy--
    }
  }

  return async function run(job: Job): Promise<BuildResult<InMemory>> {
    try {
      return await inTurn(job)
    } catch (error) {
      if (!(error instanceof EngineLost)) throw error
      // One source can end the engine under every build beside its own. So each has another try, one after another.
      const retry = retries.then(() => inTurn(job))
      retries = retry.catch(() => {})
      return retry
    }
  }
}
