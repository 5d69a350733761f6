// This device as the account's runner: one stream of work and signals from the API server. Each piece of work is
// answered once, however often the line breaks.
import os from 'node:os'
import { setTimeout as wait } from 'node:timers/promises'
import type { RunnerItem, RunnerWork, TurnRequest } from '@quorvane/api-server'
import { type ApiAccess, createApiClient, readMedia } from './api-client.ts'
import { startTurn } from './engines/start-turn.ts'
import { probeEngines } from './probe.ts'
import { withDeepSeekAccount } from './provider.ts'
import { persist, refusal, retryDelay, sentence } from './retries.ts'
import type { DesktopRunner, DesktopRunnerOptions } from './runtime.ts'
import { type TakenTurn, takeTurn } from './turns/take-turn.ts'
import { turnServer } from './turns/turn-server.ts'

type Outcome = { kind: 'completed'; result?: unknown } | { kind: 'failed'; message: string }

/** Asking again gets the same answer; a new session starts a new runner. */
const REFUSED = new Set(['UNAUTHORIZED', 'FORBIDDEN', 'NOT_FOUND', 'BAD_REQUEST'])
/** How long a stop waits for what is in hand, agent tools included: a line that died asleep never answers. */
const STOP_MS = 4500

interface InHand {
  abort: AbortController
  settled: Promise<void>
  turn?: TakenTurn
}

export function startDesktopRunner(options: DesktopRunnerOptions): DesktopRunner {
  const { deviceId, appVersion, capabilities, onStatus } = options
  const stopped = new AbortController()
  /** After a stop the last answers still get a moment. */
  const silent = new AbortController()
  const access: ApiAccess = {
    apiUrl: options.apiUrl,
    credential: options.sessionToken,
    appVersion,
    signal: silent.signal,
  }
  const client = createApiClient(access)
  const inHand = new Map<string, InHand>()
  let subscription: { unsubscribe(): void } | undefined
  let retry: NodeJS.Timeout | undefined
  let attempt = 0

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
      case 'steer':
        return inHand.get(item.executionId)?.turn?.hear(item)
      default:
        // Work that waits is offered on every connection.
        if (!inHand.has(item.executionId)) begin(item)
    }
  }

  function begin(work: RunnerWork) {
    const abort = new AbortController()
    const holding: InHand = { abort, settled: Promise.resolve() }
    inHand.set(work.executionId, holding)
    holding.settled = perform(work, holding, AbortSignal.any([abort.signal, stopped.signal]))
      .catch(error => console.warn(`A ${work.kind} of the API server ended early: ${sentence(error)}`))
      .finally(() => inHand.delete(work.executionId))
  }

  async function perform(work: RunnerWork, holding: InHand, signal: AbortSignal) {
    const { executionId } = work
    let request: TurnRequest | null = null
    if (work.kind === 'design' || work.kind === 'turn') {
      // Another device was faster, or the founder changed their mind: nothing to answer.
      const claim = () => client.claimRunnerWork.mutate({ executionId, deviceId })
      const claimed = await persist(claim, signal, () => null)
      if (!claimed) return
      request = claimed.turn
    }
    const outcome = await run(work, request, holding, signal).catch(
      (error): Outcome => ({ kind: 'failed', message: sentence(error) }),
    )
    await persist(() => client.answerRunnerWork.mutate({ executionId, outcome }), silent.signal)
  }

  async function run(
    work: RunnerWork,
    request: TurnRequest | null,
    holding: InHand,
    signal: AbortSignal,
  ): Promise<Outcome> {
    switch (work.kind) {
      case 'operation': {
        const { operation, payload, workspaceId } = work
        return { kind: 'completed', result: await options.onOperation(operation, payload, { workspaceId }) }
      }
      case 'design':
        for await (const event of options.studio(work, { executionId: work.executionId, signal })) {
          if (event.type === 'terminated') return event.outcome
        }
        return { kind: 'failed', message: 'The design ended without a result.' }
      case 'turn': {
        const { agents } = options
        if (!agents || !request) throw new Error('This device does not run agents.')
        const { executionId } = work
        holding.turn = takeTurn({
          executionId,
          request,
          server: turnServer(
            client,
            executionId,
            mediaId => readMedia(access, mediaId, signal),
            silent.signal,
          ),
          startTurn: (turn, host) =>
            withDeepSeekAccount(agents.accountId, () => (agents.startTurn ?? startTurn)(turn, host)),
          workspaceRoot: await agents.rootForWorkspace(request.workspaceId),
          noticeOf: workingDirectory =>
            options.turnNotice({ workspaceId: request.workspaceId, request: { workingDirectory } }),
          signal,
        })
        return holding.turn.settled
      }
      case 'commands':
        return { kind: 'failed', message: 'The commands of this agent can’t be read yet.' }
    }
  }

  onStatus('connecting')
  void connect()

  return {
    isBusy: () => inHand.size > 0,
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
