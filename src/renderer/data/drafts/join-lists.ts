interface Entry {
  id: string
}
const byId = <One extends Entry>(entries: readonly One[]) => new Map(entries.map(one => [one.id, one]))
const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)

/**
 * A list that the founder edited, on top of what became of it meanwhile: their entries, those that came in, and for one
 * that both changed what `both` makes of it.
 */
export function joinLists<One extends Entry>(
  mine: readonly One[],
  from: readonly One[],
  newer: readonly One[],
  both: (mine: One, newer: One) => One,
): One[] {
  const before = byId(from)
  const now = byId(newer)
  const own = byId(mine)
  const kept = mine.flatMap(one => {
    const latest = now.get(one.id)
    const isTouched = !isSame(one, before.get(one.id))
    if (!latest) return isTouched ? one : []
    return isTouched ? both(one, latest) : latest
  })
  return [...kept, ...newer.filter(({ id }) => !own.has(id) && !before.has(id))]
}
