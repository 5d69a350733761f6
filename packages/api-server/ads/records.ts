/** An ad that runs for an initiative. */
export interface InitiativeAd {
  adId: string
  name: string
  platform: string
  /** awaiting_approval, approved, creating, active, paused, mismatch, failed, cancelled, or a network's own word. */
  status: string
  dailyBudgetCents: number
  spendCents: number | null
  currency: string
}
