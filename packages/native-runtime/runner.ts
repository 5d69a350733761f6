// This device as the account's runner: one stream of work from the API server, each piece answered once.
import os from 'node:os'
import { setTimeout as wait } from 'node:timers/promises'
import type { RunnerWork } from '@quorvane/api-server'
import { TRPCClientError } from '@trpc/client'
import { createApiClient } from './api-client.ts'
import { probeNativeRuntime } from './probe.ts'
import type { DesktopRunner, DesktopRunnerOptions } from './runtime.ts'

type Outcome = { kind: 'completed'; result?: unknown } | { kind: 'failed'; message: string }
type Asked = Exclude<RunnerWork, { kind: 'connected' } | { kind: 'cancel' }>

/** Asking again gets the same answer; a new session starts a new runner. */
const REFUSED = new Set(['UNAUTHORIZED', 'FORBIDDEN', 'NOT_FOUND', 'BAD_REQUEST'])
/** How long a stop waits for what is in hand: a line that died asleep answers nothing for minutes. */
const STOP_MS = 2000
const retryDelay = (attempt: number) => Math.min(1000 * 2 ** attempt, 5000)

const sentence = (error: unknown) => (error instanceof Error && error.message) || 'The work failed.'
const refusal = (error: unknown): { code?: string; reason?: string } =>
  (error instanceof TRPCClientError && error.data) || {}

export function startDesktopRunner(options: DesktopRunnerOptions): DesktopRunner {
  const { deviceId, appVersion, capabilities, onStatus } = options
  const client = createApiClient({ apiUrl: options.apiUrl, credential: options.sessionToken, appVersion })
  const inHand = new Map<string, { abort: AbortController; settled: Promise<void> }>()
  const stopped = new AbortController()
  let subscription: { unsubscribe(): void } | undefined
  let retry: NodeJS.Timeout | undefined
  let attempt = 0

  async function connect() {
    const [claude, codex] = await Promise.all([probeNativeRuntime('claude'), probeNativeRuntime('codex')])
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
        capabilities,
        probes: { claude, codex },
        running: [...inHand.keys()],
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

  function receive(work: RunnerWork) {
    if (work.kind === 'connected') {
      attempt = 0
      onStatus('connected')
    } else if (work.kind === 'cancel') inHand.get(work.executionId)?.abort.abort()
    else if (!inHand.has(work.executionId)) {
      const abort = new AbortController()
      const settled = perform(work, AbortSignal.any([abort.signal, stopped.signal])).finally(() =>
        inHand.delete(work.executionId),
      )
      inHand.set(work.executionId, { abort, settled })
    }
  }

  async function perform(work: Asked, signal: AbortSignal) {
    const outcome = await run(work, signal).catch(
      (error): Outcome => ({ kind: 'failed', message: sentence(error) }),
    )
    for (let tries = 0; !stopped.signal.aborted; tries++) {
      try {
        return await client.answerRunnerWork.mutate({ executionId: work.executionId, outcome })
      } catch (error) {
        if (refusal(error).code)
          return console.warn(`The answer to a ${work.kind} was refused: ${sentence(error)}`)
        await wait(retryDelay(tries), undefined, { signal: stopped.signal }).catch(() => {})
      }
    }
  }

  async function run(work: Asked, signal: AbortSignal): Promise<Outcome> {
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
      case 'turn':
      case 'commands':
      case 'prompt-answer':
        // Only sent to a device that offers "agent", which this one doesn't yet.
        return { kind: 'failed', message: 'This version of Quorvane can’t run agent turns on this device.' }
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
    },
  }
}
