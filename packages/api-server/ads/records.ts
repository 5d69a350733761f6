/** awaiting_approval, creating, active, paused, mismatch, failed, cancelled, or a network's own word. */
export type AdStatus = string

/** An ad that runs for an initiative. */
export interface InitiativeAd {
  adId: string
  name: string
  platform: string
  status: AdStatus
  dailyBudgetCents: number
  spendCents: number | null
  currency: string
}
