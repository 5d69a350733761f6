type Alike<T> = (now: T, before: T) => boolean

/** What is new: as many are taken away as there were before, those that are most alike first. */
export function withoutEarlier<T>(now: readonly T[], before: readonly T[], ...alike: Alike<T>[]): T[] {
  const known = [...before]
  const isNew = (isAlike: Alike<T>) => (item: T) => {
    const at = known.findIndex(other => isAlike(item, other))
    if (at >= 0) known.splice(at, 1)
    return at < 0
  }
  return alike.reduce((left, isAlike) => left.filter(isNew(isAlike)), [...now])
}

export const sameIn =
  <T>(...names: (keyof T)[]): Alike<T> =>
  (now, before) =>
    names.every(name => now[name] === before[name])
