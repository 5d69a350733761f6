export const CREATIVE_MODES = ['per_generation', 'bounded_task'] as const

/** What the founder lets agents spend on generated videos. Money is in whole US cents. */
export interface CreativePolicy {
  version: 1
  revision: number
  /** Each video with its own approval, or one allowance for all that a brief needs. */
  mode: (typeof CREATIVE_MODES)[number]
  /** Nothing new starts; what fal took on goes on. */
  paused: boolean
  defaultTaskLimitCents: number
  dailyLimitCents: number | null
  /** For one task, from 1 to 30. */
  maxAttempts: number
}
