// Brings agent work and the account's devices together: offers what waits, passes signals on to the device that
// holds the work, and ends what no device can do with a sentence that says what to do. It keeps nothing that
// matters: what waits is in the records, so a restart loses no work.
import { randomUUID } from 'node:crypto'
import { setTimeout as pause } from 'node:timers/promises'
import { Refusal } from '../refusal.ts'
import { ownerOf } from '../store/owned.ts'
import { isStorageFault, type Store } from '../store/store.ts'
import { Device, Devices } from './devices.ts'
import { NO_DESKTOP, NO_DEVICE } from './hindrance.ts'
import { type OpenWork, openWork, takeUpAgain, waits } from './open-work.ts'
import { Questions } from './questions.ts'
import type { RunnerItem, RunnerSignal, RunnerWork } from './records.ts'
import type { DeviceInfo, Home, InHand, Outcome, QuestionOptions, Runners } from './runners.ts'
import { missedSignals, promptAnswers } from './signals.ts'
import { watchSleep } from './watch-sleep.ts'

export interface Patience {
  /** How long work waits for a device that is only just connecting. */
  forDevice: number
  /** How long a device that works on something may be away before it is given up. */
  forReturn: number
  /** How long this machine must have been awake before a device goes on with what rested. */
  afterSleep: number
  /** Between two looks at what is still left of that. */
  betweenLooks: number
}

/** Between two looks at what rests on a device without a network. */
const LONGEST_MS = 60 * 60_000

export class RunnerHub implements Runners {
  readonly #store: Store
  readonly #patience: Patience
  readonly #devices = new Devices()
  readonly #questions = new Questions()
  readonly #timers = new Set<NodeJS.Timeout>()
  /** Devices that left with work in hand, until they are back or given up. */
  readonly #away = new Map<string, NodeJS.Timeout>()
  readonly #sleep = watchSleep()
  #closed = false

  constructor(store: Store, patience: Patience) {
    this.#store = store
    this.#patience = patience
    store.onDeviceCall(({ workspaceId, work }) => attempt(() => this.#attend(workspaceId, work)))
  }

  recover() {
    const open = openWork(this.#store, '1')
    this.#offer(open)
    for (const { owner_id, device_id } of open.filter(isTaken).map(({ row }) => row))
      if (device_id && !this.#devices.find(owner_id, device_id)) this.#awaitReturn(owner_id, device_id)
  }

  deviceOf(accountId: string, home?: Home): DeviceInfo | undefined {
    return this.#worker(accountId, home)?.info
  }

  async arrival(accountId: string) {
    const until = Date.now() + this.#patience.forDevice
    while (!this.#closed && !this.deviceOf(accountId) && Date.now() < until) await pause(100)
  }

  connected(accountId: string, deviceId: string): DeviceInfo | undefined {
    return this.#devices.find(accountId, deviceId)?.info
  }

  #worker(accountId: string, home?: Home, needs?: string): Device | undefined {
    const able = this.#devices.of(accountId, ({ info: { capabilities } }) =>
      needs ? capabilities.includes(needs) : capabilities.length > 0,
    )
    const former = able.find(device => device.info.deviceId === home?.agent_session_device)
    if (former || home?.isBound) return former
    return able.findLast(device => device.info.kind === home?.device) ?? able.at(-1)
  }

  async *connect(accountId: string, info: DeviceInfo, has: InHand, signal: AbortSignal) {
    const device = new Device(accountId, info, has.running)
    const items = device.items(signal)
    this.#devices.add(device)
    clearTimeout(this.#away.get(`${accountId} ${info.deviceId}`))
    try {
      yield { kind: 'connected' } as RunnerItem
      this.#giveUp(accountId, info.deviceId, device.inHand)
      const isQuestion = (id: string) => this.#questions.isOpen(id)
      for (const missed of missedSignals(this.#store, device, has.asking, isQuestion)) {
        device.send(missed)
        // Another one may be at it by now, and hears what becomes of it.
        if (missed.kind === 'cancel') device.inHand.delete(missed.executionId)
      }
      this.#offerAll(accountId)
      this.#takeUpAgain(device)
      yield* items
    } finally {
      this.#devices.remove(device)
      this.#after(this.#patience.forDevice, () => this.#offerAll(accountId))
      if (!this.#devices.find(accountId, info.deviceId)) this.#awaitReturn(accountId, info.deviceId)
    }
  }

  ask(
    accountId: string,
    question: (executionId: string) => RunnerWork,
    { home, needs, timeout = 20_000 }: QuestionOptions = {},
  ): Promise<unknown> {
    const device = this.#worker(accountId, home, needs)
    if (!device) throw new Refusal('PRECONDITION_FAILED', needs ? NO_DESKTOP : NO_DEVICE)
    const executionId = randomUUID()
    device.inHand.add(executionId)
    device.send(question(executionId))
    const tooLate = `${device.info.name} did not answer in time.`
    return this.#questions
      .ask(accountId, executionId, timeout, tooLate)
      .finally(() => device.inHand.delete(executionId))
  }

  answer(accountId: string, executionId: string, outcome: Outcome): boolean {
    return this.#questions.answer(accountId, executionId, outcome)
  }

  claimed(accountId: string, deviceId: string, executionId: string) {
    this.#devices.find(accountId, deviceId)?.inHand.add(executionId)
  }

  ended(accountId: string, executionId: string, deviceId?: string, isOffline = false) {
    const device = deviceId
      ? this.#devices.find(accountId, deviceId)
      : this.#devices.holder(accountId, executionId)
    if (!device) return
    device.inHand.delete(executionId)
    // The longer it has been without, the later it tries again, since each try keeps the machine awake; or as soon as
    // something else got through.
    this.#lookAgain(device, isOffline ? Math.min(Date.now() - device.since, LONGEST_MS) : 0)
  }

  signal(accountId: string, signal: RunnerSignal) {
    this.#devices.holder(accountId, signal.executionId)?.send(signal)
  }

  cancel(accountId: string, executionIds: string[]) {
    for (const executionId of executionIds) this.signal(accountId, { kind: 'cancel', executionId })
  }

  close() {
    this.#closed = true
    this.#sleep.stop()
    for (const timer of this.#timers) clearTimeout(timer)
    this.#questions.close()
  }

  #after(ms: number, act: () => void) {
    const timer = setTimeout(() => {
      this.#timers.delete(timer)
      if (!this.#closed) attempt(act)
    }, ms)
    this.#timers.add(timer.unref())
    return timer
  }

  /** Work was added or ended here, or something was said or answered to the agent that is at it. */
  #attend(workspaceId: string, id: string) {
    const open = openWork(this.#store, 'd.id = ?', id)
    if (!open.length) this.cancel(ownerOf(this.#store, workspaceId), [id])
    this.#offer(open)
    for (const { row } of open.filter(isTaken)) {
      for (const answer of promptAnswers(this.#store, 'run_id = ?', id)) this.signal(row.owner_id, answer)
      this.signal(row.owner_id, { kind: 'steer', executionId: id })
    }
  }

  #offerAll(accountId: string) {
    this.#offer(openWork(this.#store, 'w.owner_id = ?', accountId))
  }

  #offer(open: OpenWork[]) {
    for (const { work, row } of open.filter(waits)) {
      const device = this.#worker(row.owner_id, work.home?.(this.#store, row), work.needs)
      if (device)
        device.send({ kind: 'offer', work: work.kind, executionId: row.id, workspaceSlug: row.slug })
      else if (work.unserved) this.#after(this.#patience.forDevice, () => this.#offerAgain(row.id))
    }
  }

  #offerAgain(id: string) {
    for (const open of openWork(this.#store, 'd.id = ?', id).filter(waits)) {
      const { work, row } = open
      const home = work.home?.(this.#store, row)
      if (this.#worker(row.owner_id, home, work.needs)) this.#offer([open])
      else work.unserved?.(this.#store, row, this.deviceOf(row.owner_id, home && { ...home, isBound: false }))
    }
  }

  /** What rested doesn't begin all at once. */
  #takeUpAgain(device: Device) {
    attempt(() => {
      if (this.#devices.find(device.accountId, device.info.deviceId) !== device) return
      const sleepy = this.#patience.afterSleep - this.#sleep.awakeMs()
      if (sleepy > 0) this.#lookAgain(device, sleepy)
      else if (takeUpAgain(this.#store, device.accountId, device.info)) this.#lookAgain(device)
    })
  }

  #lookAgain(device: Device, ms = 0) {
    clearTimeout(device.nextLook)
    const wait = Math.max(ms, this.#patience.betweenLooks)
    device.nextLook = this.#after(wait, () => this.#takeUpAgain(device))
  }

  #awaitReturn(accountId: string, deviceId: string, ms = this.#patience.forReturn) {
    const giveUp = () => {
      // Nobody comes back while all sleep.
      const sleepy = this.#patience.forReturn - this.#sleep.awakeMs()
      if (sleepy > 0) return this.#awaitReturn(accountId, deviceId, sleepy)
      try {
        this.#giveUp(accountId, deviceId)
      } catch (cause) {
        if (isStorageFault(cause)) this.#awaitReturn(accountId, deviceId)
        throw cause
      }
    }
    // A start comes here for each thing that it had in hand.
    clearTimeout(this.#away.get(`${accountId} ${deviceId}`))
    this.#away.set(`${accountId} ${deviceId}`, this.#after(ms, giveUp))
  }

  /** What a device took and no longer has in hand ended without a word. */
  #giveUp(accountId: string, deviceId: string, inHand = new Set<string>()) {
    const open = openWork(this.#store, 'w.owner_id = ? AND d.device_id = ?', accountId, deviceId)
    for (const { work, row } of open.filter(isTaken)) if (!inHand.has(row.id)) work.lost(this.#store, row.id)
  }
}

const isTaken = (open: OpenWork) => !waits(open)

/** What fails here, as on a full disk, must neither end the server nor undo the answer of a write that is saved. */
function attempt(act: () => void) {
  try {
    act()
  } catch (cause) {
    console.error('[runner]', cause)
  }
}
