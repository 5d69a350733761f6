import type { Verdict } from '../initiatives/records.ts'

/** How an initiative ended. */
export interface Outcome {
  id: string
  missionId: string
  title: string
  verdict: Verdict
  /** What the founder had chosen, where the readings said otherwise. */
  overridden: Verdict | null
  summary: string
  at: string
}
