import type { GivenSource } from '../../turns/given/given-source.ts'

/**
 * What became of what earlier runs proposed, once the run before this one had begun. Each run is a talk of its own, so
 * nobody else would tell the agent why the founder said no.
 */
export const decidedSince: GivenSource = (store, { id }) => {
  const told = store.all<{ content: string }>(
    `SELECT m.content FROM conversations this JOIN conversations c ON c.subject_id = this.subject_id AND c.id <> this.id
       JOIN messages m ON m.conversation_id = c.id AND m.user_id IS NULL AND NOT m.heard
       JOIN conversation_events e ON e.id = m.id AND e.resource_type = 'proposal'
     WHERE this.id = ? AND m.created_at < this.created_at AND m.created_at >= (
       SELECT created_at FROM conversations WHERE subject_id = this.subject_id AND rowid < this.rowid
       ORDER BY rowid DESC LIMIT 1)
     ORDER BY m.created_at LIMIT 40`,
    id,
  )
  if (!told.length) return null
  const lines = told.map(({ content }) => `- ${content}`)
  return { text: `# What became of what your earlier runs proposed\n${lines.join('\n')}`, sources: [] }
}
