import type { Store } from '../store/store.ts'

/**
 * What set off the work that a turn is at, which it may only go on with: after a sleep, a decision or more words. None
 * once that was done: what follows answers the founder.
 */
export const beganBy = (store: Store, runId: string) =>
  store.get<{ by: 'schedule' | 'event' | 'founder' }>(
    `SELECT r.trigger_source AS by FROM runs this JOIN runs r ON r.conversation_id = this.conversation_id AND r.rowid <= this.rowid
     WHERE this.id = ? AND r.trigger_source IN ('schedule', 'event', 'founder') AND NOT EXISTS (SELECT 1 FROM runs done
       WHERE done.conversation_id = r.conversation_id AND done.status = 'Completed' AND done.rowid >= r.rowid AND done.rowid < this.rowid)
     ORDER BY r.rowid DESC LIMIT 1`,
    runId,
  )?.by
