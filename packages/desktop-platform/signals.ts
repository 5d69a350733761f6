import type { Unsubscribe } from './platform.ts'

/** One kind of event with its listeners; each subscription removes only itself. */
export class Signal<A extends unknown[] = []> {
  readonly #listeners = new Set<(...args: A) => void>()

  readonly on = (listener: (...args: A) => void): Unsubscribe => {
    const own = (...args: A) => listener(...args)
    this.#listeners.add(own)
    return () => void this.#listeners.delete(own)
  }

  emit(...args: A): void {
    for (const listener of [...this.#listeners]) listener(...args)
  }
}
