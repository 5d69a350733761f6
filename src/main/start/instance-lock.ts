import { setTimeout as wait } from 'node:timers/promises'

/**
 * Tries for the single-instance lock until `waitMs` have passed. Development builds wait, so that a relaunch
 * takes over from a process that is still finishing its work.
 */
export async function acquireInstanceLock(
  attempt: () => boolean,
  {
    waitMs,
    intervalMs = 250,
    now = Date.now,
    sleep = wait,
  }: { waitMs: number; intervalMs?: number; now?: () => number; sleep?: (ms: number) => Promise<unknown> },
): Promise<boolean> {
  const startedAt = now()
  while (!attempt()) {
    if (now() - startedAt >= waitMs) return false
    await sleep(intervalMs)
  }
  return true
}
