import type { AdCeiling, LaunchDraft } from '@quorvane/operating-contracts'

export interface AdOptions {
  currency: string
  adAccounts: {
    id: string
    name: string
    usable: boolean
    /** Why it can't be used. */
    reason: string | null
    minimumDailyCents: number
    audiences: { id: string; name: string }[]
  }[]
}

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

export interface UnconfirmedAdChange {
  executionId: string
  title: string
  name: string
  summary: string
}

export interface PendingAd {
  adId: string
  name: string
  platform: string
  status: AdStatus
  dailyBudgetCents: number
  currency: string
  endsAt: string | null
  lastError: string | null
  refused?: LaunchDraft
}

/** In one currency, beside the period before. */
export interface AdTotal {
  currency: string
  spendCents: number
  previousSpendCents: number
  results: number
  previousResults: number
}

export interface AdSpendDay {
  date: string
  currency: string
  spendCents: number
}

export interface ListedAd {
  /** The network's. */
  id: string
  name: string
  platform: string
  /** The network's own word. */
  status: string
  spendCents: number
  results: number
  costPerResultCents: number | null
  /** What came back of each unit spent; 0 where nothing is known of it. */
  roas: number
  currency: string | null
  canChange: boolean
  /** Only of an ad that was made here. */
  quorvane?: {
    adId: string
    status: AdStatus
    lastError: string | null
    dailyBudgetCents: number
    /** What it can spend a day once it runs again, which an approval counts with. */
    resumedDailyCents: number
    endsAt: string | null
    /** What its network refused: a new ad can begin with it. */
    refused?: LaunchDraft
  }
}

export interface AdsReport {
  /** False while there is nothing to tell of any ad. */
  connected: boolean
  ceiling: AdCeiling
  /** Both days included. */
  period: { fromDate: string; toDate: string }
  /** What the networks didn't tell, and why. */
  errors: string[]
  /** Approved changes of which nobody knows whether they took effect, until the founder says. */
  unconfirmed: UnconfirmedAdChange[]
  /** Made here, and not on any network. */
  pending: PendingAd[]
  totals: AdTotal[]
  series: AdSpendDay[]
  ads: ListedAd[]
}
