// Generated code may loop for ever. Every step of a render ends in time, whatever the page does.

export interface TimeLimits {
  loadMs: number
  stepMs: number
}
export const TIME_LIMITS: TimeLimits = { loadMs: 20_000, stepMs: 10_000 }

export async function withinTime<T>(
  work: Promise<T>,
  limitMs: number,
  sentence: string,
  signal?: AbortSignal,
): Promise<T> {
  // The page's own late failure has no one left to hear it.
  work.catch(() => {})
  signal?.throwIfAborted()
  let end = () => {}
  const limit = new Promise<never>((_, reject) => {
    const timer = setTimeout(() => reject(new Error(sentence)), limitMs)
    const abort = () => reject(signal?.reason)
    signal?.addEventListener('abort', abort, { once: true })
    end = () => {
      clearTimeout(timer)
      signal?.removeEventListener('abort', abort)
    }
  })
  try {
    return await Promise.race([work, limit])
  } finally {
    end()
  }
}
