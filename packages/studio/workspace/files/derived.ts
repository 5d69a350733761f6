/**
 * Remembers what is made of an object, for as long as the object lives. The object never changes; `key` names what
 * else the result depends on.
 */
export function derived<Source extends object, Result>() {
  const known = new WeakMap<Source, Map<string, Result>>()
  return (source: Source, key: string, make: () => Result): Result => {
    const results = known.get(source) ?? new Map<string, Result>()
    known.set(source, results)
    if (!results.has(key)) results.set(key, make())
    return results.get(key)!
  }
}
