import { timezoneOf } from '../../account/clock.ts'
import { localTime, shortened } from '../../text.ts'
import type { GivenSource } from '../../turns/given/given-source.ts'

const LONGEST = 6000

/** What the same automation said last when it was about the same: a customer's case, or whatever its clock asks of it. */
export const previousRun: GivenSource = (store, { id, workspace_id }) => {
  const run = store.get<{ id: string; text: string; at: string }>(
    `SELECT r.id, m.content AS text, m.updated_at AS at
     FROM conversations this JOIN conversations c ON c.subject_id = this.subject_id AND c.rowid < this.rowid
       JOIN runs r ON r.conversation_id = c.id AND r.status = 'Completed'
       JOIN messages m ON m.run_id = r.id AND m.role = 'Agent'
       LEFT JOIN investigations its ON its.id = this.id LEFT JOIN investigations earlier ON earlier.id = c.id
     WHERE this.id = ? AND earlier.case_id IS its.case_id ORDER BY c.rowid DESC, m.rowid DESC LIMIT 1`,
    id,
  )
  if (!run) return null
  const at = localTime(run.at, timezoneOf(store, workspace_id))
  return {
    text: `# What your run before this one said, ${at}\n${shortened(run.text, LONGEST)}`,
    sources: [
      { kind: 'history', ref: `run:${run.id}`, includedWhy: 'The run before this one', state: 'current' },
    ],
  }
}
