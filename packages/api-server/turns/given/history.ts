import { timezoneOf } from '../../account/clock.ts'
import type { ConversationRow } from '../../conversations/conversation.ts'
import type { Store } from '../../store/store.ts'
import { localTime, shortened } from '../../text.ts'
import { IS_ANSWER } from '../answer-prompt.ts'

const LONGEST = 40_000
const LONGEST_MESSAGE = 6000

/**
 * The latest that the agent had heard or said, oldest first, as far as it fits: messages, and what the founder answered
 * with the question, which a message in their own words leaves out.
 */
export function historyOf(store: Store, { id, workspace_id, forgotten }: ConversationRow): string {
  const timezone = timezoneOf(store, workspace_id)
  const said = store.all<{ who: string; content: string; at: string }>(
    `SELECT * FROM (SELECT CASE WHEN role = 'Agent' THEN 'You' WHEN user_id IS NULL THEN 'Quorvane' ELSE 'Founder' END AS who,
         content, created_at AS at FROM messages m
       WHERE conversation_id = ? AND rowid > ? AND (role = 'Agent' OR heard = 1) AND NOT ${IS_ANSWER}
       ORDER BY rowid DESC LIMIT 200)
     UNION ALL SELECT 'Founder, asked by you', answer ->> '$.answers', answered_at FROM prompts
       WHERE conversation_id = ? AND kind = 'question' AND answer ->> '$.answers' <> '{}'
         AND ifnull((SELECT heard FROM messages WHERE id = said_in), 1)
         AND answered_at > ifnull((SELECT created_at FROM messages WHERE rowid = ?), '')
     ORDER BY at DESC`,
    id,
    forgotten,
    id,
    forgotten,
  )
  const told: string[] = []
  let length = 0
  for (const { who, content, at } of said) {
    const text = `${localTime(at, timezone)}, ${who}: ${shortened(content, LONGEST_MESSAGE)}`
    length += text.length
    if (length > LONGEST) break
    told.unshift(text)
  }
  return told.join('\n\n')
}
