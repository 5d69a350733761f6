import type { BridgeEvent, BridgeHost } from '../platform.ts'

type Handler = (event: BridgeEvent, ...args: unknown[]) => unknown

/** The main process's side of every channel, whichever window calls. */
export class BridgeChannels implements BridgeHost {
  readonly #handlers = new Map<string, Handler>()
  readonly #listeners = new Map<string, Set<Handler>>()

  handle(channel: string, handler: Handler): void {
    if (this.#handlers.has(channel)) throw new Error(`The channel ${channel} already has a handler.`)
    this.#handlers.set(channel, handler)
  }

  onMessage(channel: string, listener: Handler): () => void {
    const own: Handler = (...args) => listener(...args)
    const listeners = this.#listeners.get(channel) ?? new Set()
    this.#listeners.set(channel, listeners.add(own))
    return () => listeners.delete(own)
  }

  /** The answer, or a failure whose message carries the handler's sentence inside one fixed wrapper. */
  async invoke(channel: string, event: BridgeEvent, args: unknown[]): Promise<unknown> {
    try {
      const handler = this.#handlers.get(channel)
      if (!handler) throw new Error(`No handler registered for '${channel}'`)
      return await handler(event, ...args)
    } catch (error) {
      const text = error instanceof Error ? `${error.name}: ${error.message}` : String(error)
      throw new Error(`Error invoking remote method '${channel}': ${text}`)
    }
  }

  receive(channel: string, event: BridgeEvent, args: unknown[]): void {
    for (const listener of [...(this.#listeners.get(channel) ?? [])]) {
      try {
        listener(event, ...args)
      } catch (error) {
        console.warn(
          `[desktop] A ${channel} message was refused: ${error instanceof Error ? error.message : error}`,
        )
      }
    }
  }
}
