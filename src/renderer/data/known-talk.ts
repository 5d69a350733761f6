// An agent at work changes its room all the time, and the room may hold thousands of events, long replies and a large
// diff: once they are read, only what is new is asked for.
import type { Told, WorkingDiff } from '@quorvane/api-server'
import type { ShownMessage } from './conversation.model.ts'

/** A long room takes megabytes: it stands at once for whoever comes back soon. */
export const TALK_KEPT_MS = 10 * 60_000

export type Talk = { updatedAt: string } & Told & Partial<WorkingDiff>

/** The way back from the end of a long room, with which its first read begins. */
interface Back<Read> {
  ask(earlier: string): Promise<Told>
  /** What a window can show until everything is there. */
  show(end: Read): void
}

/** Reads a conversation; `known` is what the cache has of it. */
export async function readTalk<Read extends Talk>(
  known: Read | undefined,
  ask: (knownUntil?: string) => Promise<Read>,
  back?: Back<Read>,
): Promise<Read> {
  // One that was left in the middle begins anew.
  if (!known || known.earlier) return readWhole(ask, back, true)
  const { eventCount, messageCount, diffKept, ...read } = await ask(known.updatedAt)
  if (eventCount === undefined || messageCount === undefined) return read as Read
  // What an agent thought goes when its turn ends, and no other event ever does.
  const events = join(known.events, read.events, eventCount, event => event.type === 'thinking')
  // The founder's own words stand in the cache before the server has them.
  const said = known.messages.filter(message => !(message as ShownMessage).pending)
  const messages = join(said, read.messages, messageCount)
  // Whoever reads far up keeps what is on the screen meanwhile.
  if (!events || !messages) return readWhole(ask, back, false)
  const diff = diffKept ? joinDiff(known.diff ?? '', read.diff ?? '', diffKept) : read.diff
  return { ...read, events, messages, ...(diff !== undefined && { diff }) } as Read
}

async function readWhole<Read extends Talk>(
  ask: () => Promise<Read>,
  back: Back<Read> | undefined,
  isFirst: boolean,
): Promise<Read> {
  const end = await ask()
  if (!end.earlier || !back) return end
  if (isFirst) back.show(end)
  const parts: Told[] = [end]
  while (parts[0]!.earlier) parts.unshift(await back.ask(parts[0]!.earlier))
  const { earlier: _, ...whole } = end
  return {
    ...whole,
    events: parts.flatMap(part => part.events),
    messages: parts.flatMap(part => part.messages),
  } as Read
}

/** Null when they don't add up to what the server has, as when something was taken back. */
function join<Row extends { id: string }>(
  known: Row[],
  news: Row[],
  count: number,
  mayGo: (row: Row) => boolean = () => false,
): Row[] | null {
  const fresh = new Map(news.map(row => [row.id, row]))
  const joined = known.map(row => fresh.get(row.id) ?? row)
  const before = new Set(known.map(row => row.id))
  joined.push(...news.filter(row => !before.has(row.id)))
  if (joined.length === count) return joined
  const lasting = joined.filter(row => !mayGo(row) || fresh.has(row.id))
  return lasting.length === count ? lasting : null
}

const joinDiff = (known: string, changed: string, kept: NonNullable<WorkingDiff['diffKept']>) =>
  kept === 'all' ? known : known.slice(0, kept.start) + changed + known.slice(known.length - kept.end)
