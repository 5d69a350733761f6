// Tells the API server what an agent does, in small batches. What comes while a batch travels waits and is put
// together: a text that grew ten times is sent once, so a turn of any length needs no more memory than a short one.
import { setTimeout as wait } from 'node:timers/promises'
import type { ReportedEntry } from '@quorvane/api-server'

/** The first word goes out at once; what follows it closely goes together. */
const GATHER_MS = 50
const TOGETHER_MS = 5
const LARGEST_BATCH = 200

/** Entries of which only the latest counts share a key. */
const keyOf = (entry: ReportedEntry) =>
  'id' in entry ? `${entry.kind} ${entry.id}` : 'messageIds' in entry ? entry : entry.kind

export function createReporter(send: (entries: ReportedEntry[]) => Promise<unknown>) {
  const waiting = new Map<unknown, ReportedEntry>()
  let sending: Promise<void> | null = null
  /** How many wait for everything to arrive. */
  let flushing = 0
  let hurry = () => {}
  let sent = 0

  async function sendAll() {
    try {
      while (waiting.size) {
        const hurried = new Promise<void>(resolve => {
          hurry = resolve
        })
        const rest = Math.max(TOGETHER_MS, sent + GATHER_MS - performance.now())
        if (!flushing) await Promise.race([wait(rest), hurried])
        sent = performance.now()
        const batch = [...waiting].slice(0, LARGEST_BATCH)
        for (const [key] of batch) waiting.delete(key)
        await send(batch.map(([, entry]) => entry))
      }
    } finally {
      // At once, or what is told in the next moment would wait for somebody to send it.
      sending = null
    }
  }

  return {
    tell(...entries: ReportedEntry[]) {
      for (const entry of entries) waiting.set(keyOf(entry), entry)
      if (waiting.size) sending ??= sendAll()
    },
    /** Sends without delay, and resolves once everything told so far has arrived. */
    async flush() {
      flushing++
      hurry()
      await sending
      flushing--
    },
  }
}
