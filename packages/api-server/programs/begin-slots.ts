// On its cadence, an active programme begins a production run with its next topic.
import { nextTime, timezoneOf } from '../account/clock.ts'
import type { CreativeRunState } from '../productions/records.ts'
import { openReview } from '../productions/reviews.ts'
import { findRun, runById } from '../productions/run.ts'
import { runRecord } from '../productions/run-record.ts'
import { createRun, resumeRun } from '../productions/runs.ts'
import { fromNow } from '../store/from-now.ts'
import type { Store, Touch } from '../store/store.ts'
import { editedOf, type ProgramRow, versionOf } from './program.ts'
import { slotBrief } from './slot-brief.ts'

export function beginDueSlots(store: Store) {
  const active = store.all<ProgramRow>(`SELECT * FROM content_programs WHERE state = 'active' ORDER BY rowid`)
  for (const row of active)
    try {
      if (isDue(store, row) && !isUnderWay(store, row)) store.write(touch => beginSlot(store, touch, row))
    } catch (cause) {
      // One programme that can't begin must not keep the others.
      console.error('[programs]', cause)
    }
}

/** Between the first zone of a day and its last. */
const LARGEST_MOVE_MS = 26 * 60 * 60_000

/** Counted from the last slot: what came while the server was off is due once, and by the clock that holds now. */
function isDue(store: Store, row: ProgramRow): boolean {
  const now = store.now().toISOString()
  if (row.counts_from! > now) {
    // Unless the founder has just moved west, the clock ran ahead then.
    if (row.counts_from! > fromNow(store, LARGEST_MOVE_MS))
      store.write(() => store.run('UPDATE content_programs SET counts_from = ? WHERE id = ?', now, row.id))
    return false
  }
  const { cronExpression } = JSON.parse(row.document) as { cronExpression: string }
  return nextTime(cronExpression, timezoneOf(store, row.workspace_id), new Date(row.counts_from!)) <= now
}

const UNDER_WAY: CreativeRunState[] = [
  'planning',
  'generating',
  'rendering',
  'reviewing',
  'awaiting_approval',
]

/** Due slots wait for the one before: nobody wants a row of half-made videos that all ask for money. */
function isUnderWay(store: Store, { id }: ProgramRow): boolean {
  const last = store.get<{ run_id: string }>(
    'SELECT run_id FROM program_slots WHERE program_id = ? ORDER BY rowid DESC LIMIT 1',
    id,
  )
  const row = last && runById(store, last.run_id)
  const run = row && runRecord(store, row)
  // Nor a row of films that all ask to be watched.
  const waitsToBeWatched = run?.state === 'needs_attention' && openReview(run.findings, run.candidates)
  return !!run && (UNDER_WAY.includes(run.state) || !!waitsToBeWatched)
}

function beginSlot(store: Store, touch: Touch, row: ProgramRow) {
  const { id, workspace_id: workspaceId } = row
  const now = store.now().toISOString()
  const runId = createRun(store, workspaceId, {
    brief: slotBrief(store, row),
    programId: id,
    missionId: editedOf(row).missionId,
  })
  store.insert('program_slots', {
    run_id: runId,
    workspace_id: workspaceId,
    program_id: id,
    version_id: versionOf(row),
    created_at: now,
  })
  store.run(
    'UPDATE content_programs SET topic_cursor = topic_cursor + 1, counts_from = ? WHERE id = ?',
    now,
    id,
  )
  resumeRun(store, touch, findRun(store, workspaceId, runId))
  touch({ workspaceId, entity: 'social', id })
}
