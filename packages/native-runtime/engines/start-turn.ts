// A turn of any engine: makes its place ready, lets the adapter run it, and leaves nothing behind.
import { setTimeout as wait } from 'node:timers/promises'
import { RuntimeNotReady } from '../not-ready.ts'
import type { AgentEnd, AgentEvent, EngineName, StartTurn, TurnHost } from './engine.ts'
import type { EngineRun, RunEngine } from './engine-run.ts'
import { otherFailure, unanswered } from './failure.ts'
import { askingFounder } from './founder.ts'
import { preparePlace } from './place.ts'

/** The library behind Claude Code is large, and most starts of the application take no turn. */
async function engineOf(name: EngineName): Promise<RunEngine> {
  if (name === 'codex') return (await import('./codex/run-codex.ts')).runCodex
  return (await import('./claude/run-claude.ts')).runClaude
}

/** What `clear` does to a place, for whoever could promise something else. */
const ENDS_WITH_TURN =
  'Every program and every other agent that you start ends with your turn, also a server in the background. When the founder wants to see something that has to run, start it only to check it, and stop it again; then tell them the command that starts it, the folder and the address, and never that it runs.'

/** How long a tool may take to stop by itself; ending its processes takes up to two seconds more. */
const POLITE_MS = 2000

export const startTurn: StartTurn = (turn, host) => {
  const stopping = new AbortController()
  const stopped = new Promise<void>(resolve => stopping.signal.addEventListener('abort', () => resolve()))
  const heard = inOrder(host)
  let hand: (run: EngineRun | null) => void
  /** None when the turn ended before its tool started. */
  const started = new Promise<EngineRun | null>(resolve => {
    hand = resolve
  })

  async function perform(): Promise<AgentEnd> {
    const [runEngine, place] = await Promise.all([engineOf(turn.engine), preparePlace(turn)])
    let run: EngineRun | undefined
    try {
      if (stopping.signal.aborted) return { kind: 'stopped' }
      const canStart = turn.mayEdit || turn.engine === 'codex'
      const instructions = canStart ? `${turn.instructions}\n\n${ENDS_WITH_TURN}` : turn.instructions
      run = runEngine(
        { ...turn, ...place, instructions },
        { emit: heard.tell, ask: askingFounder(host, place) },
      )
      hand(run)
      const end = await Promise.race([run.ended, stopped.then(interruption(run))])
      if (stopping.signal.aborted) return { kind: 'stopped' }
      // Some models only think. Nobody would know that what was asked for is still to be done.
      const isAsked = !turn.message.isCommand && !turn.message.isNews
      return end.kind === 'completed' && isAsked && !heard.hasAnswered() ? unanswered(turn.engine) : end
    } finally {
      await place.clear()
      await run?.tidy?.()
      heard.close()
    }
  }

  const ended = perform()
    .catch((error): AgentEnd => {
      if (!(error instanceof RuntimeNotReady))
        return otherFailure(turn.engine, String(error?.message ?? error))
      return { kind: 'failed', reason: error.reason, message: error.message }
    })
    // Ctrl+C in a terminal ends the tool and whatever else runs there at the same time.
    .then((end): AgentEnd => (end.kind === 'failed' && stopping.signal.aborted ? { kind: 'stopped' } : end))
    .finally(() => hand(null))

  return {
    ended,
    steer: async message => (await (await started)?.steer(message)) ?? false,
    async stop() {
      stopping.abort()
      await ended
    },
  }
}

/** Lets the tool stop by itself, within limits. */
const interruption = (run: EngineRun) => async (): Promise<AgentEnd> => {
  const asked = run.interrupt().then(() => run.ended)
  await Promise.race([asked.catch(() => {}), wait(POLITE_MS)])
  return { kind: 'stopped' }
}

/** The session opens every turn, whatever a tool tells before it; and nothing comes after the end. */
function inOrder({ onEvent }: TurnHost) {
  let early: AgentEvent[] | undefined = []
  let closed = false
  let answered = false
  return {
    hasAnswered: () => answered,
    tell(event: AgentEvent) {
      if (closed) return
      answered ||= event.kind === 'tool-call' || (event.kind === 'text' && event.text.trim() !== '')
      if (early && event.kind !== 'session') return void early.push(event)
      onEvent(event)
      const waiting = early ?? []
      early = undefined
      waiting.forEach(onEvent)
    },
    close() {
      closed = true
    },
  }
}
