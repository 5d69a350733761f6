import { abortReason, waitFor } from './waits.ts'

const CANCELLED = 'Media loading cancelled.'
/** Later than the end of any media. */
const BEYOND = 1e10

export const seekForDuration = (element: HTMLMediaElement, position: number, signal?: AbortSignal) =>
  waitFor<void>(
    {
      signal,
      timeout: 15_000,
      late: 'Media duration discovery timed out.',
      begin({ done, failed, on }) {
        // No event would follow.
        if (!element.seeking && Math.abs(element.currentTime - position) <= 0.0001) return done()
        on(element, ['seeked'], done)
        on(element, ['error'], () => failed(new Error('Media duration could not be read.')))
        element.currentTime = position
      },
    },
    CANCELLED,
  )

/**
 * The real seconds of an element whose metadata has loaded and which doesn't play. What the browser itself records
 * declares no length: the element learns it by looking for the end.
 */
export async function resolveMediaDuration(element: HTMLMediaElement, signal?: AbortSignal): Promise<number> {
  if (signal?.aborted) throw abortReason(signal, CANCELLED)
  if (element.duration === Number.POSITIVE_INFINITY) {
    const before = Number.isFinite(element.currentTime) ? element.currentTime : 0
    await seekForDuration(element, BEYOND, signal)
    const found = element.duration
    await seekForDuration(element, found > 0 && found < before ? found : before, signal)
  }
  const { duration } = element
  if (!Number.isFinite(duration) || duration <= 0)
    throw new Error('A selected media file has an unreadable duration.')
  return duration
}
