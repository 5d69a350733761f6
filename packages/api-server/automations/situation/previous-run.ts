import { timezoneOf } from '../../account/clock.ts'
import { localTime } from '../../text.ts'
import type { GivenSource } from '../../turns/given/given-source.ts'
import { reportOf } from './report-of.ts'

const LONGEST = 6000

/** What the same automation said last when it was about the same: a customer's case, or whatever its clock asks of it. */
export const previousRun: GivenSource = (store, { id, workspace_id }) => {
  const run = store.get<{ id: string }>(
    `SELECT c.id FROM conversations this JOIN conversations c ON c.subject_id = this.subject_id AND c.rowid < this.rowid
       JOIN runs r ON r.conversation_id = c.id AND r.status = 'Completed'
       JOIN messages m ON m.run_id = r.id AND m.role = 'Agent'
       LEFT JOIN investigations its ON its.id = this.id LEFT JOIN investigations earlier ON earlier.id = c.id
     WHERE this.id = ? AND earlier.case_id IS its.case_id ORDER BY c.rowid DESC LIMIT 1`,
    id,
  )
  const timezone = timezoneOf(store, workspace_id)
  const clock = (at: string) => localTime(at, timezone)
  const report = run && reportOf(store, run.id, LONGEST, clock)
  if (!report) return null
  return {
    text: `# What your run before this one said, ${clock(report.at)}\n${report.text}`,
    sources: [
      {
        kind: 'history',
        ref: `run:${report.id}`,
        includedWhy: 'The run before this one',
        state: 'current',
      },
    ],
  }
}
