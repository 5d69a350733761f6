import { dated, type Told } from '../automations/situation/told-before.ts'
import type { GivenSource } from '../turns/given/given-source.ts'

/**
 * Why the founder turned down posts and takes of a series' other films. Only the agent of that film heard it, and the next
 * one would have the same turned down again. What the founder has changed in the program since is in the brief.
 */
export const turnedDown: GivenSource = (store, { id, workspace_id }) => {
  const told = store.all<Told>(
    `SELECT iif(s.rowid < this.rowid AND s.version_id <> this.version_id, '(before the program was changed) ', '')
       || (r.brief ->> '$.title') || '. ' || e.title || '. ' || e.description AS text, e.created_at AS at
     FROM program_slots this JOIN program_slots s ON s.program_id = this.program_id AND s.run_id <> this.run_id
       JOIN creative_runs r ON r.id = s.run_id JOIN conversation_events e ON e.conversation_id = r.id
       LEFT JOIN social_posts p ON p.id = e.resource_id
       JOIN actions a ON a.id = ifnull(p.action_id, e.resource_id) AND a.ending = 'turned down'
     WHERE this.run_id = ? AND e.description <> ''
     ORDER BY e.created_at DESC LIMIT 10`,
    id,
  )
  if (!told.length) return null
  return {
    text: `# What the founder turned down of this series’ other films, the latest first\nWhat was meant to last holds for this film, too, and over its brief where the program wasn’t changed since.\n${dated(store, workspace_id, told).join('\n')}`,
    sources: [],
  }
}
