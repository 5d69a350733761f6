// A screen whose parts or data come later (`lazy`, `use`) shows a stand-in at first, and React keeps that for a third of
// a second even when everything is there. Nothing in the page tells a stand-in from a finished screen, so React's own
// records are read; where they look different than expected, nobody waits.
const LONGEST_WAIT_MS = 3000
const SUSPENSE = 13

interface Fiber {
  tag: number
  child: Fiber | null
  sibling: Fiber | null
  return: Fiber | null
  memoizedState: unknown
}
interface Root {
  current: Fiber
  /** What could not be drawn yet, outside of any stand-in. */
  suspendedLanes: number
}

function rootIn(element: Element): Root | undefined {
  const key = Object.keys(element).find(key => key.startsWith('__reactContainer$'))
  return key === undefined
    ? key
    : (element as unknown as Record<string, { stateNode?: Root }>)[key]?.stateNode
}

function* fibersBelow(top: Fiber): Generator<Fiber> {
  for (let fiber = top.child; fiber; ) {
    yield fiber
    if (fiber.child) {
      fiber = fiber.child
      continue
    }
    while (fiber && fiber !== top && !fiber.sibling) fiber = fiber.return
    fiber = fiber === top ? null : (fiber?.sibling ?? null)
  }
}

function isLoading({ current, suspendedLanes }: Root): boolean {
  if (suspendedLanes) return true
  for (const { tag, memoizedState } of fibersBelow(current))
    if (tag === SUSPENSE && memoizedState !== null) return true
  return false
}

/** One that shows a stand-in for ever is meant to. */
export async function componentsLoaded(): Promise<void> {
  const end = performance.now() + LONGEST_WAIT_MS
  const roots = [...document.querySelectorAll('*')].flatMap(element => rootIn(element) ?? [])
  while (roots.some(isLoading) && performance.now() < end)
    await new Promise(resolve => setTimeout(resolve, 20))
}
