// This device as the account's runner: one stream of work and signals from the API server. Each piece of work is
// answered once, however often the line breaks.
import os from 'node:os'
import { setTimeout as wait } from 'node:timers/promises'
import type { RunnerItem, RunnerSignal, RunnerWork } from '@quorvane/api-server'
import { type ApiAccess, createApiClient } from './api-client.ts'
import { doWork } from './do-work.ts'
import { clearKilledTurns } from './engines/temporary-folder.ts'
import { probeEngines } from './probe.ts'
import { persist, refusal, retryDelay, sentence } from './retries.ts'
import type { DesktopRunner, DesktopRunnerOptions } from './runtime.ts'
import type { TakenTurn } from './turns/take-turn.ts'
import { turnOrder } from './turns/turn-order.ts'
import type { Outcome } from './work-context.ts'

/** Asking again gets the same answer; a new session starts a new runner. */
const REFUSED = new Set(['UNAUTHORIZED', 'FORBIDDEN', 'NOT_FOUND', 'BAD_REQUEST'])
/** How long a stop waits for what is in hand, agent tools included: a line that died asleep never answers. */
const STOP_MS = 4500

interface InHand {
  abort: AbortController
  settled: Promise<void>
  turn?: TakenTurn
  /** What came for the turn before it was handed over. */
  early?: RunnerSignal
}

export function startDesktopRunner(options: DesktopRunnerOptions): DesktopRunner {
  const { deviceId, appVersion, capabilities, onStatus } = options
  const stopped = new AbortController()
  /** After a stop the last answers still get a moment. */
  const silent = new AbortController()
  const access: ApiAccess = {
    apiUrl: options.apiUrl,
    fetch: options.fetch,
    credential: options.sessionToken,
    appVersion,
    signal: silent.signal,
  }
  const client = createApiClient(access)
  const inHand = new Map<string, InHand>()
  const afterFormer = turnOrder()
  let subscription: { unsubscribe(): void } | undefined
  let retry: NodeJS.Timeout | undefined
  let attempt = 0
  void clearKilledTurns()

  async function connect() {
    const probes = await probeEngines(options.agents?.accountId)
    if (stopped.signal.aborted) return
    let lost = false
    const lose = (error?: unknown) => {
      if (lost || stopped.signal.aborted) return
      lost = true
      subscription?.unsubscribe()
      const { code = '', reason } = refusal(error)
      if (reason === 'CLIENT_UPDATE_REQUIRED') return onStatus('update_required', sentence(error))
      onStatus('disconnected')
      if (!REFUSED.has(code)) retry = setTimeout(connect, retryDelay(attempt++))
    }
    subscription = client.onRunnerWork.subscribe(
      {
        deviceId,
        name: os.hostname(),
        kind: 'desktop',
        appVersion,
        capabilities: options.agents ? [...capabilities, 'agent'] : capabilities,
        probes,
        running: [...inHand.keys()],
        asking: [...inHand.values()].flatMap(work => work.turn?.asking() ?? []),
      },
      {
        onData: receive,
        onError: lose,
        onComplete: lose,
        // The transport would reconnect with the old list of work in hand, so a lost line starts afresh.
        onConnectionStateChange: change => {
          if (change.state === 'connecting' && change.error) lose(change.error)
        },
      },
    )
    if (lost) subscription.unsubscribe()
  }

  function receive(item: RunnerItem) {
    switch (item.kind) {
      case 'connected':
        attempt = 0
        return onStatus('connected')
      case 'cancel':
        return inHand.get(item.executionId)?.abort.abort()
      case 'prompt-answer':
      case 'steer': {
        const holding = inHand.get(item.executionId)
        if (holding?.turn) holding.turn.hear(item)
        else if (holding) holding.early = item
        return
      }
      default: {
        const former = inHand.get(item.executionId)
        if (!former) return begin(item)
        // Work that waits is offered on every connection. A design may also have ended at the server and be asked for
        // again while this device still lets go of it; of anything else the server then says that it no longer waits.
        void former.settled.then(() => receive(item))
      }
    }
  }

  function begin(work: RunnerWork) {
    const abort = new AbortController()
    const holding: InHand = { abort, settled: Promise.resolve() }
    inHand.set(work.executionId, holding)
    holding.settled = perform(work, holding, AbortSignal.any([abort.signal, stopped.signal]))
      .catch(error =>
        console.warn(
          `A ${work.kind === 'offer' ? work.work : work.kind} of the API server ended early: ${sentence(error)}`,
        ),
      )
      .finally(() => inHand.delete(work.executionId))
  }

  async function perform(work: RunnerWork, holding: InHand, signal: AbortSignal) {
    const { executionId } = work
    const outcome = await doWork(work, {
      options,
      client,
      access,
      signal,
      silent: silent.signal,
      afterFormer,
      onTurn(turn) {
        holding.turn = turn
        if (holding.early) turn.hear(holding.early)
      },
    }).catch((error): Outcome => ({ kind: 'failed', message: sentence(error) }))
    if (outcome)
      await persist(() => client.answerRunnerWork.mutate({ executionId, outcome, deviceId }), silent.signal)
  }

  onStatus('connecting')
  void connect()

  return {
    isBusy: () => inHand.size > 0,
    isAtWork: () => [...inHand.values()].some(({ turn }) => !turn?.isWaiting()),
    async stop() {
      stopped.abort()
      clearTimeout(retry)
      subscription?.unsubscribe()
      const settled = Promise.all([...inHand.values()].map(work => work.settled))
      await Promise.race([settled, wait(STOP_MS, undefined, { ref: false })])
      silent.abort()
    },
  }
}
