import { setTimeout as sleep } from 'node:timers/promises'
import type { DevToolsSession } from '../browser/devtools.ts'

const LOOK_MS = 2000
/** Counted step by step: a machine that slept must not look like a page that hangs. */
const PATIENCE = { steps: 8, stepMs: 1000 }

/**
 * Frames of one site share a thread, and one whose script never ends would keep all others from ever being drawn,
 * those that replace it included. Such a script is ended.
 */
export async function endStuckScripts(frame: DevToolsSession): Promise<void> {
  const pause = (ms: number) => sleep(ms, 'silent' as const, { ref: false })
  for (;;) {
    await pause(LOOK_MS)
    const answer = frame.send('Runtime.getIsolateId').then(
      () => 'free' as const,
      () => 'gone' as const,
    )
    let heard: Awaited<typeof answer> | 'silent' = 'silent'
    for (let step = 1; heard === 'silent'; step++) {
      heard = await Promise.race([answer, pause(PATIENCE.stepMs)])
      if (heard === 'silent' && step % PATIENCE.steps === 0) frame.tell('Runtime.terminateExecution')
    }
    if (heard === 'gone') return
  }
}
