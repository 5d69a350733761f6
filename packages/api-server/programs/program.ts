import type {
  ContentProgramDocument,
  ContentProgramState,
  contentProgram,
} from '@quorvane/operating-contracts'
import type { z } from 'zod'
import { timezoneOf } from '../account/clock.ts'
import { notFound } from '../refusal.ts'
import { actionHash } from '../store/canonical-json.ts'
import type { Store, Touch } from '../store/store.ts'
import type { ContentProgram } from './records.ts'

export type EditedProgram = z.output<typeof contentProgram>

export interface ProgramRow {
  id: string
  workspace_id: string
  /** Of what the founder sets. */
  revision: number
  state: ContentProgramState
  document: string
  topic_cursor: number
  /** The next slot is the first time of its cadence after this instant; none until it was active. */
  counts_from: string | null
  created_at: string
}

export function findProgram(store: Store, workspaceId: string, id: string): ProgramRow {
  const row = store.get<ProgramRow>(
    'SELECT * FROM content_programs WHERE id = ? AND workspace_id = ?',
    id,
    workspaceId,
  )
  if (!row) throw notFound('program')
  return row
}

export function changeState(store: Store, touch: Touch, row: ProgramRow, state: ContentProgramState) {
  store.run(
    'UPDATE content_programs SET state = ?, revision = revision + 1, counts_from = ? WHERE id = ?',
    state,
    // What its clock struck while it was paused is not made up for.
    state === 'active' ? store.now().toISOString() : row.counts_from,
    row.id,
  )
  touch({ workspaceId: row.workspace_id, entity: 'social', id: row.id })
}

export const editedOf = ({ document }: Pick<ProgramRow, 'document'>) => JSON.parse(document) as EditedProgram

/**
 * What the readings of its posts say something about. It follows from the words alone: whoever goes back to earlier ones
 * finds their readings again, and another title, topic or time of day doesn't set them apart.
 */
export function versionOf(row: Pick<ProgramRow, 'document'>): string {
  const { audience, offer, objective, formatIds, measurementQuestion } = editedOf(row)
  return actionHash({ audience, offer, objective, formatIds, measurementQuestion })
}

export function programRecord(store: Store, row: ProgramRow): ContentProgram {
  const document: ContentProgramDocument = {
    ...editedOf(row),
    revision: row.revision,
    state: row.state,
    timezone: timezoneOf(store, row.workspace_id),
  }
  return { id: row.id, versionId: versionOf(row), runtimeTopicCursor: row.topic_cursor, document }
}
