import { EventSource } from 'eventsource'

/**
 * Falls silent once it is closed, as a browser's does. The package's own still hands over what it had already read,
 * and the subscription, which has ended by then, answers with an error that nobody can catch.
 */
export class ClosingEventSource extends EventSource {
  #closed = false

  override close() {
    this.#closed = true
    super.close()
  }

  override dispatchEvent(event: Event) {
    return this.#closed || super.dispatchEvent(event)
  }
}
