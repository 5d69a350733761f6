import { vi } from 'vitest'

/** Nothing has a place in this page: says to whatever waits for it that it is in sight now, or has left it. */
export function showInSight() {
  const waiting = new Set<(entries: { isIntersecting: boolean }[]) => void>()
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      constructor(private readonly tell: (entries: { isIntersecting: boolean }[]) => void) {}
      observe() {
        waiting.add(this.tell)
      }
      disconnect() {
        waiting.delete(this.tell)
      }
    },
  )
  return (isIntersecting = true) => {
    for (const tell of waiting) tell([{ isIntersecting }])
  }
}
