import type { Store } from '../store/store.ts'

/**
 * The times between which the end of something lies that lives for `lifetime` and is alive now. A clock that ran ahead
 * leaves ends too far away: those count as over too. `slack`: how far a clock may be set back without ending anything.
 */
export function endsOfLiving(store: Store, lifetime: number, slack: number): [string, string] {
  const now = store.now().getTime()
  return [new Date(now).toISOString(), new Date(now + lifetime + slack).toISOString()]
}

export function isAlive(store: Store, endsAt: string, lifetime: number, slack: number): boolean {
  const [from, to] = endsOfLiving(store, lifetime, slack)
  return from < endsAt && endsAt <= to
}
