import type { ChangeLog, LoggedChange } from '../store/change-log.ts'

/**
 * The log after a given point, then whatever is added to it, until the signal ends it. Where changes are missing
 * that are no longer held, as for a listener that slept too long, "resync" stands for them.
 */
export async function* changesFrom(
  log: ChangeLog,
  workspaceId: string,
  from: number,
  signal: AbortSignal,
): AsyncGenerator<LoggedChange, void> {
  let wake = () => {}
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
        yield { seq: from, entity: 'resync', id: null, missionId: null }
      }
      const changes = log.after(workspaceId, from)
      for (const change of changes) {
        yield change
        from = change.seq
      }
      if (!changes.length) await changed
    }
  } finally {
    stop()
    signal.removeEventListener('abort', ended)
  }
}
