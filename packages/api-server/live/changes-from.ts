import { setTimeout as pause } from 'node:timers/promises'
import type { ChangeLog, LoggedChange } from '../store/change-log.ts'

/** The first change is told at once; what follows it closely is read together. */
const GATHERED_MS = 50

/**
 * The log after a given point, then whatever is added to it, in batches, until the signal ends it. Where changes are
 * missing that are no longer held, as for a listener that slept too long, "resync" stands for them.
 */
export async function* changesFrom(
  log: ChangeLog,
  workspaceId: string,
  from: number,
  signal: AbortSignal,
): AsyncGenerator<LoggedChange[], void> {
  let wake = () => {}
  let told = 0
  const stop = log.listen(workspaceId, () => wake())
  const ended = () => wake()
  signal.addEventListener('abort', ended)
  try {
    while (!signal.aborted) {
      // Armed before the log is read, so a change that comes meanwhile is not slept over.
      const changed = new Promise<void>(resolve => {
        wake = resolve
      })
      if (!log.holds(workspaceId, from)) {
        from = log.latest(workspaceId)
        yield [{ seq: from, entity: 'resync', id: null, missionId: null }]
      }
      const changes = log.after(workspaceId, from)
      if (changes.length) {
        from = changes.at(-1)!.seq
        told = performance.now()
        yield latestOfEach(changes)
        continue
      }
      await changed
      const rest = told + GATHERED_MS - performance.now()
      if (rest > 0) await pause(rest, undefined, { signal }).catch(() => {})
    }
  } finally {
    stop()
    signal.removeEventListener('abort', ended)
  }
}

/** A record that changed several times is named once, at its last place, from where a stream can go on. */
function latestOfEach(changes: LoggedChange[]): LoggedChange[] {
  const last = new Map(changes.map(change => [keyOf(change), change.seq]))
  return changes.filter(change => last.get(keyOf(change)) === change.seq)
}

const keyOf = ({ entity, id, missionId }: LoggedChange) => `${entity} ${id} ${missionId}`
