/** One thing that a turn was given; screens group it by `kind`. */
export interface TurnSource {
  kind: string
  ref: string
  includedWhy: string
  /** "stale" marks what has changed or is out of date. */
  state: string
  names?: string[]
}

export interface TurnReceipt {
  entries: TurnSource[]
}
