import { timezoneOf } from '../../account/clock.ts'
import { latest, localTime, shortened } from '../../text.ts'
import type { GivenSource } from '../../turns/given/given-source.ts'

const LONGEST = 6000

/**
 * What the same automation said last when it was about the same: a customer's case, or whatever its clock asks of it. What
 * it answered the founder afterwards stands behind its report, not in its place.
 */
export const previousRun: GivenSource = (store, { id, workspace_id }) => {
  const replies = store.all<{ id: string; text: string; at: string }>(
    `WITH run AS (
       SELECT c.id FROM conversations this JOIN conversations c ON c.subject_id = this.subject_id AND c.rowid < this.rowid
         JOIN runs r ON r.conversation_id = c.id AND r.status = 'Completed'
         JOIN messages m ON m.run_id = r.id AND m.role = 'Agent'
         LEFT JOIN investigations its ON its.id = this.id LEFT JOIN investigations earlier ON earlier.id = c.id
       WHERE this.id = ? AND earlier.case_id IS its.case_id ORDER BY c.rowid DESC LIMIT 1)
     SELECT r.id, m.content AS text, m.updated_at AS at, max(m.rowid) FROM run
       JOIN runs r ON r.conversation_id = run.id AND r.status = 'Completed'
       JOIN messages m ON m.run_id = r.id AND m.role = 'Agent' GROUP BY r.id ORDER BY r.rowid`,
    id,
  )
  const [report, ...answers] = replies
  if (!report) return null
  const at = localTime(report.at, timezoneOf(store, workspace_id))
  const later = latest(
    answers.map(({ text }) => `Afterwards: ${text}`),
    text => shortened(text, LONGEST),
    LONGEST,
  )
  return {
    text: `# What your run before this one said, ${at}\n${[shortened(report.text, LONGEST), ...later].join('\n\n')}`,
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
