const sorted = (value: unknown): unknown => {
  if (Array.isArray(value)) return value.map(sorted)
  if (typeof value !== 'object' || value === null) return value
  // `fromEntries` keeps "__proto__" a field like any other.
  const members = Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1))
  return Object.fromEntries(members.map(([key, member]) => [key, sorted(member)]))
}

/** The same payload always reads the same, whatever the order of its keys. */
export const canonical = (value: unknown) => JSON.stringify(sorted(value), null, 2) ?? ''
