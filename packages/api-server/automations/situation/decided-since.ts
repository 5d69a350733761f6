import type { GivenSource } from '../../turns/given/given-source.ts'
import { LAST_RUN } from './last-run.ts'
import { dated, type Told } from './told-before.ts'

/**
 * What became of what earlier runs proposed, once the last one that ended well had begun. Each run is a talk of its own, so
 * nobody else would tell the agent why the founder said no; and why they did holds for all that it proposes later. Where the
 * run that proposed it heard of it, the one after that may have ended before, and said that it still waits. What was
 * proposed for a customer is told with each look at their case: the run before may have been about another one.
 */
export const decidedSince: GivenSource = (store, { id, workspace_id }) => {
  const told = store.all<Told>(
    `SELECT m.content AS text, m.created_at AS at FROM conversations this JOIN conversations c ON c.subject_id = this.subject_id AND c.id <> this.id
       JOIN messages m ON m.conversation_id = c.id AND m.user_id IS NULL
       JOIN conversation_events e ON e.id = m.id AND e.resource_type = 'proposal'
       LEFT JOIN investigations its ON its.id = this.id LEFT JOIN investigations i ON i.id = c.id
       LEFT JOIN actions a ON a.id = e.resource_id AND a.ending = 'turned down' AND a.rejection_reason <> ''
     WHERE this.id = ? AND m.created_at < this.created_at AND (a.id IS NOT NULL OR i.case_id = its.case_id
       OR (its.id IS NULL OR NOT m.heard) AND m.created_at >= ${LAST_RUN})
     ORDER BY m.created_at DESC LIMIT 40`,
    id,
    id,
  )
  if (!told.length) return null
  const lines = dated(store, workspace_id, told.reverse())
  return { text: `# What became of what your earlier runs proposed\n${lines.join('\n')}`, sources: [] }
}
