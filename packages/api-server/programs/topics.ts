import { filmedTopics } from '@quorvane/operating-contracts'

/** Where nobody says which topics were filmed, their exact words do: the series goes on after the last of them. */
export function cursorIn(topics: readonly string[], earlier: readonly string[], cursor: number): number {
  let next = 0
  const free = new Set(topics.keys())
  for (const topic of filmedTopics(earlier, cursor)) {
    // One that comes more than once is met in the same order.
    const place = [...free].find(at => topics[at] === topic)
    if (place === undefined) continue
    free.delete(place)
    next = Math.max(next, place + 1)
  }
  return next
}
