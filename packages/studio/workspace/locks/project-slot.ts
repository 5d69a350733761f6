// An author, its host and its cleaning up all work in the project's one tree: whoever comes next waits until the
// former has settled, also when the account changed meanwhile and everything else about the studio was made anew.

const last = new Map<string, Promise<unknown>>()

/** Whether something works in this tree or waits to. */
export const isProjectBusy = (tree: string): boolean => last.has(tree)

/** Runs the work once the tree is free; aborted before that, it never runs and fails with the signal's reason. */
export function whenProjectIsFree<T>(tree: string, work: () => Promise<T>, signal?: AbortSignal): Promise<T> {
  const before = last.get(tree)
  const run = (async () => {
    await before
    signal?.throwIfAborted()
    return work()
  })()
  const settled = run
    .catch(() => {})
    .then(() => {
      if (last.get(tree) === settled) last.delete(tree)
    })
  last.set(tree, settled)
  return before && signal ? Promise.race([run, abortedWhileWaiting(before, signal)]) : run
}

/** Fails as soon as the signal is aborted, unless the waiting has ended by then. */
const abortedWhileWaiting = (waiting: Promise<unknown>, signal: AbortSignal) =>
  new Promise<never>((_, fail) => {
    const cancel = () => fail(signal.reason)
    if (signal.aborted) return cancel()
    signal.addEventListener('abort', cancel, { once: true })
    void waiting.then(() => signal.removeEventListener('abort', cancel))
  })
