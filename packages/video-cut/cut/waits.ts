// Media elements and recorders answer by events, and may never answer. Each wait ends by its event, its time limit or
// a cancellation, whichever comes first, and leaves no timer or listener behind.

interface Wait<Result> {
  signal: AbortSignal | undefined
  timeout: number
  /** The sentence of the failure when the time is over. */
  late: string
  /** Starts what is waited for. What it adds by `on` and `after` is undone however the wait ends. */
  begin(settle: {
    done(result: Result): void
    failed(cause: unknown): void
    on(target: EventTarget, events: string[], heard: () => void): void
    after(milliseconds: number, run: () => void): void
  }): void
}

export const wait = (milliseconds: number) => new Promise<void>(done => setTimeout(done, milliseconds))

export const abortReason = (signal: AbortSignal, fallback: string): unknown =>
  // Without a reason of the caller's the platform gives its own, which no founder should read.
  signal.reason === undefined || (signal.reason as Error)?.name === 'AbortError'
    ? new DOMException(fallback, 'AbortError')
    : signal.reason

export const CANCELLED = 'Video export cancelled.'

export function waitFor<Result>(
  { signal, timeout, late, begin }: Wait<Result>,
  cancelled = CANCELLED,
): Promise<Result> {
  return new Promise((resolve, reject) => {
    if (signal?.aborted) return reject(abortReason(signal, cancelled))
    const ended = new AbortController()
    const timers = new Set([setTimeout(() => failed(new Error(late)), timeout)])
    const end = () => {
      for (const timer of timers) clearTimeout(timer)
      ended.abort()
    }
    const done = (result: Result) => {
      end()
      resolve(result)
    }
    const failed = (cause: unknown) => {
      end()
      reject(cause)
    }
    const on = (target: EventTarget, events: string[], heard: () => void) => {
      for (const event of events) target.addEventListener(event, heard, { signal: ended.signal })
    }
    const after = (milliseconds: number, run: () => void) => {
      const timer = setTimeout(() => {
        timers.delete(timer)
        try {
          run()
        } catch (cause) {
          failed(cause)
        }
      }, milliseconds)
      timers.add(timer)
    }
    if (signal) on(signal, ['abort'], () => failed(abortReason(signal, cancelled)))
    try {
      begin({ done, failed, on, after })
    } catch (cause) {
      failed(cause)
    }
  })
}
