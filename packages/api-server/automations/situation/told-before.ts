import { timezoneOf } from '../../account/clock.ts'
import { IS_SUPPORT } from '../../cases/investigation.ts'
import type { Store } from '../../store/store.ts'
import { latest, localTime, shortened } from '../../text.ts'
import { IS_ANSWER } from '../../turns/answer-prompt.ts'
import type { GivenSource } from '../../turns/given/given-source.ts'

const LONGEST = 1000
/** Of all together. Counted by number, a daily answer would soon push out what was said for good. */
const LONGEST_TOLD = 20_000

export interface Told {
  text: string
  at: string
}

/** What was meant for that week is over by the next. */
export function dated(store: Store, workspaceId: string, told: Told[]): string[] {
  const timezone = timezoneOf(store, workspaceId)
  return told.map(({ text, at }) => `- ${localTime(at, timezone)}: ${shortened(text, LONGEST)}`)
}

/**
 * What the founder said and answered in earlier runs. Each run is a talk of its own, and the one after the next would no
 * longer know what they asked for once and for all. The support agent hears what was said of the same case: the rest is in
 * its notes.
 */
export const toldBefore: GivenSource = (store, { id, workspace_id }) => {
  const told = store.all<Told & { isBefore: 0 | 1 }>(
    `WITH earlier AS (
       SELECT c.id, iif(c.objective <> this.objective, a.updated_at, '') AS changed
       FROM conversations this JOIN conversations c ON c.subject_id = this.subject_id AND c.rowid < this.rowid
         LEFT JOIN investigations its ON its.id = this.id LEFT JOIN investigations i ON i.id = c.id
         LEFT JOIN automations a ON a.id = this.subject_id
       WHERE this.id = ? AND (i.case_id IS its.case_id OR NOT (${IS_SUPPORT})))
     SELECT content AS text, created_at AS at, created_at < changed AS isBefore
       FROM earlier e JOIN messages m ON m.conversation_id = e.id WHERE user_id IS NOT NULL AND NOT ${IS_ANSWER}
     UNION ALL SELECT answer ->> '$.answers', answered_at, answered_at < changed
       FROM earlier e JOIN prompts ON conversation_id = e.id WHERE kind = 'question' AND answer ->> '$.answers' <> '{}'
     ORDER BY at DESC LIMIT 200`,
    id,
  )
  if (!told.length) return null
  // A founder who misses something writes it into the prompt, and has forgotten that they once did without it.
  const said = told.map(({ isBefore, text, at }) => ({
    text: isBefore ? `(before your prompt was changed) ${text}` : text,
    at,
  }))
  const lines = latest(dated(store, workspace_id, said).reverse(), line => line, LONGEST_TOLD).reverse()
  return {
    text: `# What the founder told your earlier runs, the latest first\nIt was answered then. Only what was meant to last still holds.\n${lines.join('\n')}`,
    sources: [],
  }
}
