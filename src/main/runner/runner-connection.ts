// Keeps this device connected as the account's runner: with the current token, for the current account, and
// never across a suspension or the end of the application.
import type { DesktopRunner, DesktopRunnerOptions } from '@quorvane/native-runtime'
import type { RunnerReport, RunnerState } from '@shared/device.ts'
import type { PublicSession } from '@shared/session.ts'

export type RunnerConnection = ReturnType<typeof createRunnerConnection>

export interface StudioRuntime {
  /** True while any generation runs. */
  isBusy(): boolean
  /** Cancels every generation, closes every project watcher, and resolves once that has settled. */
  stop(): Promise<void>
}

interface Identity {
  token: string | null
  account: string | null
}

export function createRunnerConnection(deps: {
  session(): PublicSession | null
  token(): string | null
  studio: StudioRuntime
  refreshCatalog(): Promise<void>
  /** Forgets every folder and service of the account that signed out. */
  forgetAccount(): void
  start(token: string, onStatus: DesktopRunnerOptions['onStatus']): DesktopRunner
  onConnected(): void
  onReport(report: RunnerReport): void
}) {
  let running: { runner: DesktopRunner; token: string } | null = null
  let status: RunnerState = 'disconnected'
  let suspended = false
  let shuttingDown = false
  // Whom the studio's running work belongs to.
  let served: Identity = { token: null, account: null }
  let change: Promise<void> = Promise.resolve()

  const identity = (): Identity => ({
    token: deps.token(),
    account: deps.session()?.user.id ?? null,
  })
  const isStill = (one: Identity) => {
    const now = identity()
    return now.token === one.token && now.account === one.account
  }

  async function stopWork(next: Identity) {
    const stopped = running
    if (running) {
      await running.runner.stop()
      running = null
    }
    // Without this look, each focus of the window would cancel a design turn while no runner can start.
    const ownerChanged = served.token !== next.token || served.account !== next.account
    if (stopped || suspended || ownerChanged) await deps.studio.stop()
    served = next
  }

  async function connect() {
    if (shuttingDown) return
    const next = identity()
    if (running && running.token === next.token && !suspended) return
    await stopWork(next)

    if (!next.token || !next.account) {
      deps.forgetAccount()
      return
    }
    const overtaken = () => suspended || shuttingDown || !isStill(next)
    if (overtaken()) return
    await deps.refreshCatalog()
    if (overtaken()) return
    running = { runner: deps.start(next.token, report), token: next.token }
  }

  function report(reported: RunnerState, detail?: string) {
    status = reported
    if (reported === 'connected') deps.onConnected()
    if (reported === 'update_required') console.warn(`[desktop] ${detail || 'Update required.'}`)
    deps.onReport({ status: reported, detail })
  }

  /** Brings the runner in line with the session; steps run one after the other. */
  function connectRunner() {
    change = change.then(connect).catch(() => {
      status = 'disconnected'
      console.warn('[desktop] Native execution is disconnected.')
    })
  }

  return {
    connectRunner,
    status: () => status,
    isBusy: () => (running?.runner.isBusy() ?? false) || deps.studio.isBusy(),
    isAtWork: () => (running?.runner.isAtWork() ?? false) || deps.studio.isBusy(),
    suspend() {
      suspended = true
      connectRunner()
    },
    resume() {
      suspended = false
      connectRunner()
    },
    /** From now on no runner starts. */
    shutDown() {
      shuttingDown = true
      return [change, running?.runner.stop(), deps.studio.stop()]
    },
  }
}
