import type { DevToolsSession } from '../browser/devtools.ts'

const LOOK_MS = 2000
const STEP_MS = 1000
/** Of the thread's own work: a busy machine, or one that slept, must not look like a page that hangs. */
const PATIENCE_S = 5

const pause = (ms: number) => new Promise<'silent'>(done => setTimeout(done, ms, 'silent').unref())

/**
 * Frames of one site share a thread, and one whose script never ends would keep all others from ever being drawn,
 * those that replace it included. The function ends such scripts in the frames that it is given, and calls
 * `__quorvaneScriptEnded` in each frame of the thread, with a moment of its `performance` clock at which the script
 * ran: a frame knows which tasks were its own.
 */
export function stuckScriptsGuard(): (frame: DevToolsSession) => Promise<void> {
  const threads = new Map<string, Set<DevToolsSession>>()
  return async frame => {
    frame
      .send('Performance.enable', { timeDomain: 'threadTicks' })
      // Where a thread's own time isn't counted, the clock must do.
      .catch(() => frame.tell('Performance.enable', {}))
    const thread = await frame.send('Runtime.getIsolateId').catch(() => null)
    if (!thread) return
    const frames = threads.get(thread.id)
    if (frames) frames.add(frame)
    else {
      const first = new Set([frame])
      threads.set(thread.id, first)
      await guardThread(first)
      threads.delete(thread.id)
    }
  }
}

async function guardThread(frames: Set<DevToolsSession>): Promise<void> {
  for (let [frame] = frames; frame; [frame] = frames) {
    await pause(LOOK_MS)
    const asked = frame
    const answer = asked.send('Runtime.getIsolateId').catch(() => frames.delete(asked))
    let since: Look = new Map()
    while ((await Promise.race([answer, pause(STEP_MS)])) === 'silent') {
      const now = await look(frames)
      // One that was not seen before counts from here on.
      since = hasChangedHands(since, now) ? now : new Map([...now, ...since])
      if (workBetween(since, now) < PATIENCE_S) continue
      endScript(now)
      since = new Map()
    }
  }
}

/** In seconds. Frames answer this even while a script holds their thread. */
type Look = ReadonlyMap<DevToolsSession, { thread: number; ownScripts: number; clock: number }>

async function look(frames: Set<DevToolsSession>): Promise<Look> {
  const read = async (frame: DevToolsSession) => {
    const { metrics } = await frame.send('Performance.getMetrics')
    const value = (wanted: string) => metrics.find(({ name }) => name === wanted)?.value ?? 0
    return [
      frame,
      {
        thread: value('TaskDuration'),
        ownScripts: value('ScriptDuration'),
        clock: value('Timestamp') - value('NavigationStart'),
      },
    ] as const
  }
  const late = pause(STEP_MS)
  const answers = [...frames].map(frame => Promise.race([read(frame).catch(() => null), late]))
  return new Map((await Promise.all(answers)).filter(answer => answer !== null && answer !== 'silent'))
}

const grown = (since: Look, now: Look, what: 'thread' | 'ownScripts') =>
  [...now].map(([frame, work]) => work[what] - (since.get(frame) ?? work)[what])

/** Scripts of several frames ran: the thread is only busy. What promises do counts as no frame's script. */
const hasChangedHands = (since: Look, now: Look) =>
  grown(since, now, 'ownScripts').filter(seconds => seconds > 0).length > 1

const workBetween = (since: Look, now: Look) => Math.max(0, ...grown(since, now, 'thread'))

function endScript(running: Look): void {
  const [frame] = running.keys()
  frame?.tell('Runtime.terminateExecution')
  for (const [frame, { clock }] of running) {
    // Well within the task, whatever the page's clock rounds.
    const moment = clock * 1000 - 100
    frame.tell('Runtime.evaluate', { expression: `window.__quorvaneScriptEnded?.(${moment})` })
  }
}
