interface Entry {
  id: string
}
const byId = <One extends Entry>(entries: readonly One[]) => new Map(entries.map(one => [one.id, one]))
const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)

/** The fields that say something else than before. */
export const changedFields = <Value extends object>(value: Value, before: Value) =>
  Object.fromEntries(
    Object.entries(value).filter(([field, own]) => !isSame(own, before[field as keyof Value])),
  ) as Partial<Value>

/**
 * A list that the founder edited, on top of what became of it meanwhile: their entries, and those that came in. One that
 * both changed has the founder's fields where they changed them; `both` may bring more of the newer one back. Where
 * nobody knows what stood there before, nothing of either is dropped.
 */
export function joinLists<One extends Entry>(
  mine: readonly One[],
  from: readonly One[] | undefined,
  newer: readonly One[],
  both: (mine: One, newer: One) => One = mine => mine,
): One[] {
  const before = byId(from ?? [])
  const now = byId(newer)
  const own = byId(mine)
  const kept = mine.flatMap(one => {
    const latest = now.get(one.id)
    const was = before.get(one.id)
    const isTouched = !isSame(one, was)
    if (!latest) return isTouched ? one : []
    return isTouched ? both(was ? { ...latest, ...changedFields(one, was) } : one, latest) : latest
  })
  return [...kept, ...newer.filter(({ id }) => !own.has(id) && !before.has(id))]
}
