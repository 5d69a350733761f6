const MAX_TEXT = 50_000
const MAX_ENTRIES = 200
const MAX_DEPTH = 8

/** What tools are given and answer can be endless; screens and records take a bounded part. */
export function bounded(value: unknown, depth = 0): unknown {
  if (typeof value === 'string') {
    return value.length <= MAX_TEXT
      ? value
      : `${value.slice(0, MAX_TEXT)}\n… (${value.length - MAX_TEXT} more characters)`
  }
  if (typeof value !== 'object' || value === null) return value
  if (depth === MAX_DEPTH) return '…'
  if (Array.isArray(value)) return value.slice(0, MAX_ENTRIES).map(entry => bounded(entry, depth + 1))
  if (isPicture(value)) return { type: 'text', text: '(picture)' }
  const entries = Object.entries(value).slice(0, MAX_ENTRIES)
  return Object.fromEntries(entries.map(([key, entry]) => [key, bounded(entry, depth + 1)]))
}

const isPicture = (value: object) =>
  'type' in value && (value.type === 'image' || value.type === 'input_image')
