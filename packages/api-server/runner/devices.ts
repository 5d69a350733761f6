// The devices that are connected right now, and what each of them says it has in hand.
import { EventEmitter, on } from 'node:events'
import type { RunnerItem } from './records.ts'
import type { DeviceInfo } from './runners.ts'

export class Device {
  readonly #outbox = new EventEmitter()
  readonly #replaced = new AbortController()
  /** Executions that only this device is told about. */
  readonly inHand: Set<string>
  readonly since = Date.now()
  /** The next look at what rested there. */
  nextLook?: NodeJS.Timeout

  constructor(
    readonly accountId: string,
    readonly info: DeviceInfo,
    running: string[],
  ) {
    this.inHand = new Set(running)
  }

  send(item: RunnerItem) {
    this.#outbox.emit('item', item)
  }

  /** Another connection of the same device has taken over. */
  replace() {
    this.#replaced.abort()
  }

  /** What is sent from now on, until the connection ends. */
  items(signal: AbortSignal): AsyncIterable<RunnerItem> {
    const ended = AbortSignal.any([signal, this.#replaced.signal])
    const inbox = on(this.#outbox, 'item', { signal: ended })
    return (async function* () {
      try {
        for await (const [item] of inbox) yield item as RunnerItem
      } catch (cause) {
        if (!ended.aborted) throw cause
      }
    })()
  }
}

export class Devices {
  /** In the order of connection; the newest gets the work. */
  #connected: Device[] = []

  add(device: Device) {
    const earlier = this.find(device.accountId, device.info.deviceId)
    earlier?.replace()
    this.#connected = [...this.#connected.filter(other => other !== earlier), device]
  }

  remove(device: Device) {
    this.#connected = this.#connected.filter(other => other !== device)
  }

  of(accountId: string, fits: (device: Device) => boolean = () => true) {
    return this.#connected.filter(device => device.accountId === accountId && fits(device))
  }

  find(accountId: string, deviceId: string) {
    return this.of(accountId, device => device.info.deviceId === deviceId).at(-1)
  }

  /** The one device that an execution's signals are for. */
  holder(accountId: string, executionId: string) {
    return this.of(accountId, device => device.inHand.has(executionId)).at(-1)
  }
}
