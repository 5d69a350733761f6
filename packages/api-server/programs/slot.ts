import type { Store } from '../store/store.ts'

/** One film of a programme. */
export interface Slot {
  run_id: string
  workspace_id: string
  program_id: string
  post_id: string | null
  /** Why only the founder can write its post. */
  refusal: string | null
  /** Which of its cuts the posts show; null until there is one. */
  film_id: string | null
}

/** The programme whose film this proposal posts. */
export const programOfPost = (store: Store, actionId: string) =>
  store.get<{ title: string }>(
    `SELECT c.document ->> 'title' AS title FROM social_posts p JOIN program_slots s ON s.post_id = p.id
       JOIN content_programs c ON c.id = s.program_id WHERE p.action_id = ?`,
    actionId,
  )?.title

/** The founder turned down the post of this film and said why, and its agent hasn't written the words anew. */
export const lacksNewWords = (store: Store, runId: string) =>
  !!store.get(
    `SELECT 1 FROM program_slots s JOIN social_posts p ON p.id = s.post_id JOIN actions a ON a.id = p.action_id
       JOIN creative_renders c ON c.media_id = s.film_id
     WHERE s.run_id = ? AND a.ending = 'turned down' AND a.rejection_reason IS NOT NULL
       AND a.payload ->> '$.reason' IS NOT NULL AND ifnull(c.post_text = a.payload ->> '$.intent.text', 1)`,
    runId,
  )
