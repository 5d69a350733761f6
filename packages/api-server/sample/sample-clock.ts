/** The present, unless a sample is being written: its records happened over the last weeks. */
export interface SampleClock {
  now(): Date
  /** From here on it is so many minutes ago; every reading moves on by a second. */
  minutesAgo(minutes: number): void
  present(): void
}

export function sampleClock(): SampleClock {
  let past: number | null = null
  return {
    now() {
      if (past === null) return new Date()
      past += 1000
      return new Date(Math.min(past, Date.now()))
    },
    minutesAgo(minutes) {
      past = Date.now() - minutes * 60_000
    },
    present() {
      past = null
    },
  }
}
