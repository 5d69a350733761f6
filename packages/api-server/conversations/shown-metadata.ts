// Agents read whole files and logs; a screen shows 8,000 characters of a call. What is stored of a tool's arguments and
// result is cut to that, so that a room of thousands of calls still opens at once.
import type { JsonObject } from '../records.ts'

const SHOWN = 8000
/** Room for what screens put before a text. */
const ROOM = 500
const LARGEST = 24_000

/** Keeps the shape, which screens read, and shortens the texts in it, all the more the more there are. */
export function shownMetadata(metadata: JsonObject): JsonObject {
  if (JSON.stringify(metadata).length <= SHOWN) return metadata
  for (const longest of [SHOWN, 1000, 200]) {
    const cut = cutTexts(metadata, longest) as JsonObject
    if (JSON.stringify(cut).length <= LARGEST) return cut
  }
  // A list of thousands of small things: only its beginning can be shown.
  const { args, result, ...flags } = metadata
  return { ...flags, args: { value: asText(args) }, result: { value: asText(result) } }
}

const asText = (value: unknown) => cutText(JSON.stringify(value, null, 2) ?? '', SHOWN)

function cutTexts(value: unknown, longest: number): unknown {
  if (typeof value === 'string') return cutText(value, longest)
  if (Array.isArray(value)) return value.map(one => cutTexts(one, longest))
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(Object.entries(value).map(([key, one]) => [key, cutTexts(one, longest)]))
}

function cutText(text: string, longest: number): string {
  if (text.length <= longest) return text
  const kept = Math.min(longest, SHOWN - ROOM)
  return `${text.slice(0, kept)}\n\n… truncated (${text.length - kept} more characters)`
}
