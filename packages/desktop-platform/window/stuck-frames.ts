import { setTimeout as sleep } from 'node:timers/promises'
import type { DevToolsSession } from '../browser/devtools.ts'

const LOOK_MS = 2000
/** Counted step by step: a machine that slept must not look like a page that hangs. */
const PATIENCE = { steps: 8, stepMs: 1000 }

/**
 * Frames of one site share a thread, and one whose script never ends would keep all others from ever being drawn,
 * those that replace it included. The function ends such scripts in the frames that it is given.
 */
export function stuckScriptsGuard(): (frame: DevToolsSession) => Promise<void> {
  let ended = 0
  const pause = (ms: number) => sleep(ms, 'silent' as const, { ref: false })
  return async frame => {
    for (;;) {
      await pause(LOOK_MS)
      const answer = frame.send('Runtime.getIsolateId').then(
        () => 'free' as const,
        () => 'gone' as const,
      )
      let heard: Awaited<typeof answer> | 'silent' = 'silent'
      for (let step = 1, before = ended; heard === 'silent'; step++) {
        heard = await Promise.race([answer, pause(PATIENCE.stepMs)])
        // All frames of the thread waited for the same script: a second end would hit the innocent one after it.
        if (before !== ended) [before, step] = [ended, 0]
        else if (heard === 'silent' && step >= PATIENCE.steps) {
          ended++
          frame.tell('Runtime.terminateExecution')
        }
      }
      if (heard === 'gone') return
    }
  }
}
