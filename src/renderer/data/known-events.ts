// An agent at work changes its room all the time, and the room may hold thousands of events: once they are read, only
// the new ones are asked for.
import type { MissionEvent } from '@quorvane/api-server'

/** A long room takes megabytes: it stands at once for whoever comes back soon. */
export const TALK_KEPT_MS = 10 * 60_000

interface Talk {
  updatedAt: string
  events: MissionEvent[]
  eventCount?: number
}

/** Reads a conversation; `known` is what the cache has of it. */
export async function readTalk<Read extends Talk>(
  known: Read | undefined,
  ask: (knownUntil?: string) => Promise<Read>,
): Promise<Read> {
  if (!known) return ask()
  const { eventCount, ...read } = await ask(known.updatedAt)
  if (eventCount === undefined) return read as Read
  const events = joinEvents(known.events, read.events, eventCount)
  return events ? ({ ...read, events } as Read) : ask()
}

/** Null when they don't add up to what the server has. */
function joinEvents(known: MissionEvent[], news: MissionEvent[], count: number): MissionEvent[] | null {
  const fresh = new Map(news.map(event => [event.id, event]))
  const joined = known.map(event => fresh.get(event.id) ?? event)
  const before = new Set(known.map(event => event.id))
  joined.push(...news.filter(event => !before.has(event.id)))
  if (joined.length === count) return joined
  // What an agent thought goes when its turn ends, and nothing else ever does.
  const lasting = joined.filter(event => event.type !== 'thinking' || fresh.has(event.id))
  return lasting.length === count ? lasting : null
}
