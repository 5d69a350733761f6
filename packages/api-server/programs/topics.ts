// The founder writes topics as lines of text, so only their words tell which is which once the list was edited.

/** Where each earlier topic stands now, or -1. One whose words were mended is still the same. */
function placesNow(earlier: readonly string[], topics: readonly string[]): number[] {
  const free = new Set(topics.keys())
  const take = (place = -1) => {
    free.delete(place)
    return place
  }
  // One that comes more than once is met in the same order.
  const places = earlier.map(topic => take([...free].find(place => topics[place] === topic)))
  const missing = [...places.keys()].filter(at => places[at] === -1)
  const added = [...free]
  for (const [nth, at] of missing.entries()) {
    // Counted from either end: new topics may stand before or after it.
    const candidates = [added[nth], added.at(nth - missing.length)]
    places[at] = take(
      candidates.find(
        place => place !== undefined && free.has(place) && isMended(earlier[at]!, topics[place]!),
      ),
    )
  }
  return places
}

const COMPARED = 200

/** Fewer than half of its letters changed. */
function isMended(before: string, after: string): boolean {
  const [a, b] = [before, after].map(text => [...text.slice(0, COMPARED).toLowerCase()]) as [
    string[],
    string[],
  ]
  let row = [0, ...b.map((_, at) => at + 1)]
  for (const [line, letter] of a.entries()) {
    const next = [line + 1]
    for (const [at, other] of b.entries())
      next.push(Math.min(next[at]! + 1, row[at + 1]! + 1, row[at]! + (letter === other ? 0 : 1)))
    row = next
  }
  return row.at(-1)! * 2 < Math.max(a.length, b.length)
}

/** The series goes on after what it made last, wherever that stands now: no topic is skipped, and none comes twice. */
export function cursorIn(topics: readonly string[], earlier: readonly string[], cursor: number): number {
  const made = earlier.slice(0, cursor && (cursor % earlier.length || earlier.length))
  return 1 + Math.max(-1, ...placesNow(earlier, topics).slice(0, made.length))
}
