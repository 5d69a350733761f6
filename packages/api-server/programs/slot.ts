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
