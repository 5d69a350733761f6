// Knows which devices are connected for an account, hands them the agent work that waits, and ends work that no
// device can do with a sentence that says what to install. It keeps nothing that matters: what waits is in the
// records, so a restart loses no work.
import { randomUUID } from 'node:crypto'
import { EventEmitter, on } from 'node:events'
import type { Engine } from '../records.ts'
import { Refusal } from '../refusal.ts'
import type { Store } from '../store/store.ts'
import { type DesignWork, failDesign, startedDesign, waitingDesigns } from './design-queue.ts'
import { hindrance, NO_DEVICE } from './hindrance.ts'
import type { EngineProbe, RunnerWork } from './records.ts'
import { failTurn, startedTurn, type TurnWork, waitingTurns } from './turn-queue.ts'

export interface DeviceInfo {
  deviceId: string
  name: string
  kind: 'cloud' | 'desktop'
  appVersion: string
  capabilities: string[]
  probes: { [engine in Engine]?: EngineProbe }
}

export interface Device extends DeviceInfo {
  accountId: string
  outbox: EventEmitter
}

interface Question {
  accountId: string
  settle(outcome: Outcome): void
}
export type Outcome = { kind: 'completed'; result?: unknown } | { kind: 'failed'; message: string }

export class RunnerHub {
  readonly #store: Store
  readonly #grace: number
  /** In the order of connection; the newest gets the work. */
  #devices: Device[] = []
  readonly #questions = new Map<string, Question>()
  readonly #timers = new Set<NodeJS.Timeout>()
  #closed = false

  /** `grace`: how long work waits for a device that is only just (re)connecting. */
  constructor(store: Store, grace: number) {
    this.#store = store
    this.#grace = grace
    store.changes.onWork((workspaceId, id) =>
      attempt(() => this.#handOut(workspaceId, waiting(store, 'id', id))),
    )
  }

  /** After a start: what waited goes on waiting, what a device had in hand is given up unless it comes back. */
  recover() {
    const open = this.#store.all<{ workspace_id: string }>(
      `SELECT workspace_id FROM runs WHERE finished_at IS NULL
       UNION SELECT workspace_id FROM design_jobs WHERE status IN ('queued', 'running')`,
    )
    for (const { workspace_id: id } of open) this.#handOut(id, waiting(this.#store, 'workspace_id', id))
    this.#giveUpLater(null)
  }

  /** Who gets new work. A device without capabilities only finishes what it has in hand. */
  deviceOf(accountId: string): Device | undefined {
    return this.#devices.findLast(device => device.accountId === accountId && device.capabilities.length)
  }

  /** The work of one device, for as long as it stays connected. */
  async *connect(accountId: string, info: DeviceInfo, running: string[], signal: AbortSignal) {
    const device: Device = { ...info, accountId, outbox: new EventEmitter() }
    const ended = new AbortController()
    const inbox = on(device.outbox, 'work', { signal: AbortSignal.any([signal, ended.signal]) })
    device.outbox.once('replaced', () => ended.abort())
    const isSame = (other: Device) => other.accountId === accountId && other.deviceId === info.deviceId
    this.#devices.find(isSame)?.outbox.emit('replaced')
    this.#devices = [...this.#devices.filter(other => !isSame(other)), device]
    try {
      yield { kind: 'connected' } as RunnerWork
      this.#reclaim(device, running)
      for (const id of this.#workspacesOf(accountId))
        this.#handOut(id, waiting(this.#store, 'workspace_id', id))
      for await (const [work] of inbox) yield work as RunnerWork
    } catch (cause) {
      if (!signal.aborted && !ended.signal.aborted) throw cause
    } finally {
      this.#devices = this.#devices.filter(other => other !== device)
      this.#giveUpLater(accountId)
    }
  }

  /** Asks the device one question and waits for its answer. */
  ask(accountId: string, work: (executionId: string) => RunnerWork, timeout = 20_000): Promise<unknown> {
    const device = this.deviceOf(accountId)
    if (!device) throw new Refusal('PRECONDITION_FAILED', NO_DEVICE)
    const executionId = randomUUID()
    return new Promise((resolve, reject) => {
      const settle = (outcome: Outcome) => {
        clearTimeout(timer)
        this.#timers.delete(timer)
        this.#questions.delete(executionId)
        if (outcome.kind === 'completed') resolve(outcome.result)
        else reject(new Refusal('PRECONDITION_FAILED', outcome.message))
      }
      const timer = this.#after(timeout, () =>
        settle({ kind: 'failed', message: `${device.name} did not answer in time.` }),
      )
      this.#questions.set(executionId, { accountId, settle })
      device.outbox.emit('work', work(executionId))
    })
  }

  /** Takes the answer to a question; false when nothing waits for it. */
  answer(accountId: string, executionId: string, outcome: Outcome): boolean {
    const question = this.#questions.get(executionId)
    if (question?.accountId !== accountId) return false
    question.settle(outcome)
    return true
  }

  /** Tells every device of the account about work it may have in hand. */
  tell(accountId: string, work: RunnerWork) {
    for (const device of this.#devices) if (device.accountId === accountId) device.outbox.emit('work', work)
  }

  /** Tells the devices to let go of work that has ended here. */
  cancel(accountId: string, executionIds: string[]) {
    for (const executionId of executionIds) this.tell(accountId, { kind: 'cancel', executionId })
  }

  close() {
    this.#closed = true
    for (const timer of this.#timers) clearTimeout(timer)
  }

  #after(ms: number, act: () => void) {
    const timer = setTimeout(() => {
      this.#timers.delete(timer)
      if (!this.#closed) attempt(act)
    }, ms)
    this.#timers.add(timer)
    return timer
  }

  #workspacesOf(accountId: string) {
    return this.#store
      .all<{ id: string }>('SELECT id FROM workspaces WHERE owner_id = ?', accountId)
      .map(row => row.id)
  }

  #handOut(workspaceId: string, work: Waiting[]) {
    if (!work.length) return
    const device = this.deviceOf(this.#ownerOf(workspaceId))
    for (const one of work) {
      if (one.kind === 'turn') {
        if (hindrance(device, 'agent', one.request.engine)) {
          this.#failLater(workspaceId, one.executionId)
          continue
        }
        startedTurn(this.#store, one.executionId, device!.deviceId)
      } else {
        // A design waits for the founder's desktop as long as it takes; the room says so.
        if (!device?.capabilities.includes('studio')) continue
        startedDesign(this.#store, one.executionId, device.deviceId)
      }
      device!.outbox.emit('work', one)
    }
  }

  #failLater(workspaceId: string, runId: string) {
    this.#after(this.#grace, () => {
      const [turn] = waitingTurns(this.#store, 'id', runId)
      if (!turn) return
      const why = hindrance(this.deviceOf(this.#ownerOf(workspaceId)), 'agent', turn.request.engine)
      if (why) failTurn(this.#store, runId, why)
      else this.#handOut(workspaceId, [turn])
    })
  }

  #ownerOf(workspaceId: string) {
    return (
      this.#store.get<{ owner_id: string }>('SELECT owner_id FROM workspaces WHERE id = ?', workspaceId)
        ?.owner_id ?? ''
    )
  }

  /** What the returning device no longer works on has ended without a word. */
  #reclaim(device: Device, running: string[]) {
    for (const work of this.#inHand(device.accountId))
      if (holds(device, work) && !running.includes(work.id)) this.#lost(work)
  }

  #giveUpLater(accountId: string | null) {
    this.#after(this.#grace, () => {
      for (const work of this.#inHand(accountId))
        if (!this.#devices.some(device => holds(device, work))) this.#lost(work)
    })
  }

  #inHand(accountId: string | null) {
    return this.#store.all<WorkInHand>(
      `SELECT r.id, 'turn' AS kind, r.device_id, w.owner_id FROM runs r JOIN workspaces w ON w.id = r.workspace_id
         WHERE r.finished_at IS NULL AND r.status <> 'Queued' AND w.owner_id = ifnull(?, w.owner_id)
       UNION ALL
       SELECT d.id, 'design', d.device_id, w.owner_id FROM design_jobs d JOIN workspaces w ON w.id = d.workspace_id
         WHERE d.status = 'running' AND w.owner_id = ifnull(?, w.owner_id)`,
      accountId,
      accountId,
    )
  }

  #lost({ id, kind }: WorkInHand) {
    if (kind === 'turn')
      failTurn(this.#store, id, 'The device stopped during this turn. Send a message to go on.')
    else failDesign(this.#store, id, 'The device stopped during this design. Ask for it again.')
  }
}

/** What fails here, as on a full disk, must neither end the server nor undo the answer of a write that is saved. */
function attempt(act: () => void) {
  try {
    act()
  } catch (cause) {
    console.error('[runner]', cause)
  }
}

type Waiting = TurnWork | DesignWork

const waiting = (store: Store, by: 'workspace_id' | 'id', value: string): Waiting[] => [
  ...waitingTurns(store, by, value),
  ...waitingDesigns(store, by, value),
]

interface WorkInHand {
  id: string
  kind: 'turn' | 'design'
  device_id: string
  owner_id: string
}

const holds = (device: Device, work: WorkInHand) =>
  device.accountId === work.owner_id && device.deviceId === work.device_id
