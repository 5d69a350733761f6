// Pulls conversations in by hand, one page after another. The server keeps the place, so a later start goes on there.
import { useCallback, useLayoutEffect, useRef, useState } from 'react'
import { failureMessage } from '../../lib/errors.ts'

export interface CxImportProgress {
  phase: 'idle' | 'running' | 'waiting' | 'stopping' | 'stopped' | 'completed' | 'failed'
  imported: number
  error: string | null
}

export interface ImportedPage {
  imported: number
  more: boolean
  /** Another import of the same source is at it. */
  skipped: boolean
}

const IDLE: CxImportProgress = { phase: 'idle', imported: 0, error: null }
const MOST_SKIPPED = 60
const PAUSE_MS = 2000

/** Ends early when the founder stops the import. */
const waitForSync = (signal: AbortSignal) =>
  new Promise<void>(resolve => {
    const end = () => {
      clearTimeout(timer)
      signal.removeEventListener('abort', end)
      resolve()
    }
    const timer = setTimeout(end, PAUSE_MS)
    signal.addEventListener('abort', end)
  })

/** `begin` is asked once for each run, and answers what takes its pages. */
export function useCxImportRunner(scopeKey: string | null, begin: () => () => Promise<ImportedPage>) {
  const [shown, setShown] = useState({ scopeKey, progress: IDLE })
  const active = useRef<AbortController | null>(null)

  // What was begun for another workspace or founder asks for nothing more.
  // biome-ignore lint/correctness/useExhaustiveDependencies: its end is what matters
  useLayoutEffect(
    () => () => {
      active.current?.abort()
      active.current = null
    },
    [scopeKey],
  )

  const start = useCallback(async () => {
    if (!scopeKey || active.current) return
    const run = new AbortController()
    active.current = run
    const importPage = begin()
    let imported = 0
    const tell = (phase: CxImportProgress['phase'], error: string | null = null) => {
      if (active.current === run) setShown({ scopeKey, progress: { phase, imported, error } })
    }
    tell('running')
    try {
      const isWhole = await takePages()
      tell(isWhole ? 'completed' : 'stopped')
    } catch (cause) {
      if (run.signal.aborted) tell('stopped')
      else tell('failed', failureMessage(cause, 'Could not import conversations.'))
    }
    if (active.current === run) active.current = null

    async function takePages(): Promise<boolean> {
      for (let skipped = 0; !run.signal.aborted; ) {
        const page = await importPage()
        if (page.skipped) {
          if (run.signal.aborted) return false
          if (++skipped === MOST_SKIPPED)
            throw new Error('Another sync is still running. Your progress is saved; resume shortly.')
          tell('waiting')
          await waitForSync(run.signal)
          if (!run.signal.aborted) tell('running')
          continue
        }
        skipped = 0
        imported += page.imported
        if (!page.more) return true
        tell(run.signal.aborted ? 'stopping' : 'running')
      }
      return false
    }
  }, [scopeKey, begin])

  function stop() {
    if (!active.current) return
    active.current.abort()
    setShown(({ progress }) => ({ scopeKey, progress: { ...progress, phase: 'stopping' } }))
  }

  const progress = shown.scopeKey === scopeKey ? shown.progress : IDLE
  return {
    ...progress,
    busy: ['running', 'waiting', 'stopping'].includes(progress.phase),
    canStart: scopeKey !== null,
    start,
    stop,
  }
}
