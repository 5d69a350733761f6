// The list of what changed, in commit order. Streams read it from any point that is still held, so a dropped
// connection misses nothing and hears nothing twice.
import { EventEmitter } from 'node:events'
import type { ChangedEntity, WorkspaceChange } from '../live/records.ts'
import type { Rows, Touched } from './rows.ts'

/** How many changes of a workspace are kept for streams that come back. */
const KEPT = 5000
const PRUNED_EVERY = 500

export interface LoggedChange extends WorkspaceChange {
  seq: number
}

interface Row {
  seq: number
  entity: ChangedEntity
  record_id: string | null
  mission_id: string | null
}

export class ChangeLog {
  readonly #store: Rows
  readonly #listeners = new EventEmitter().setMaxListeners(0)
  /** The first write after a start prunes too, or short sessions would never do it. */
  #sincePruned = PRUNED_EVERY

  constructor(store: Rows) {
    this.#store = store
  }

  /** Part of the write that made the changes. */
  append(touched: Touched[]) {
    const at = this.#store.now().toISOString()
    for (const { workspaceId, entity, id, missionId } of touched)
      this.#store.run(
        // A workspace that was just deleted has no log any more; its streams are woken all the same.
        `INSERT INTO changes (workspace_id, entity, record_id, mission_id, created_at)
         SELECT id, ?, ?, ?, ? FROM workspaces WHERE id = ?`,
        entity,
        id ?? null,
        missionId ?? null,
        at,
        workspaceId,
      )
    this.#sincePruned += touched.length
    if (this.#sincePruned >= PRUNED_EVERY) this.#prune()
  }

  #prune() {
    this.#sincePruned = 0
    for (const { id } of this.#store.all<{ id: string }>('SELECT id FROM workspaces'))
      this.#store.run(
        `DELETE FROM changes WHERE workspace_id = ? AND seq <=
          (SELECT seq FROM changes WHERE workspace_id = ? ORDER BY seq DESC LIMIT 1 OFFSET ${KEPT})`,
        id,
        id,
      )
  }

  announce(touched: Touched[]) {
    for (const workspaceId of new Set(touched.map(change => change.workspaceId)))
      this.#listeners.emit(workspaceId)
  }

  /** Calls back after each commit that changed the workspace; returns how to stop. */
  listen(workspaceId: string, heard: () => void): () => void {
    this.#listeners.on(workspaceId, heard)
    return () => this.#listeners.off(workspaceId, heard)
  }

  latest(workspaceId: string): number {
    const row = this.#store.get<{ seq: number | null }>(
      'SELECT max(seq) AS seq FROM changes WHERE workspace_id = ?',
      workspaceId,
    )
    return row?.seq ?? 0
  }

  /** Whether a stream can go on after this change: it is of this workspace and everything since is held. */
  holds(workspaceId: string, seq: number): boolean {
    return (
      !!this.#store.get('SELECT 1 FROM changes WHERE workspace_id = ? AND seq = ?', workspaceId, seq) ||
      seq === this.latest(workspaceId)
    )
  }

  after(workspaceId: string, seq: number): LoggedChange[] {
    return this.#store
      .all<Row>(
        'SELECT * FROM changes WHERE workspace_id = ? AND seq > ? ORDER BY seq LIMIT 500',
        workspaceId,
        seq,
      )
      .map(row => ({ seq: row.seq, entity: row.entity, id: row.record_id, missionId: row.mission_id }))
  }
}
