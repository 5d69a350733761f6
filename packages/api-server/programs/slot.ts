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
