/** One forwarded call, from the moment it is sent until its answer has ended. */
export class SessionCall {
  readonly #controller = new AbortController()
  #reader: ReadableStreamDefaultReader<Uint8Array> | null = null

  get signal() {
    return this.#controller.signal
  }

  get aborted() {
    return this.signal.aborted
  }

  readFrom(body: ReadableStream<Uint8Array>) {
    this.#reader = body.getReader()
    return this.#reader
  }

  abort() {
    this.#controller.abort()
    // An aborted body may refuse to be cancelled; it is gone either way.
    this.#reader?.cancel().catch(() => {})
  }
}

/** The forwarded calls in flight, so that all of them can end with the session they belong to. */
export class SessionCalls {
  readonly #active = new Set<SessionCall>()

  open(): SessionCall {
    const call = new SessionCall()
    this.#active.add(call)
    return call
  }

  end(call: SessionCall) {
    this.#active.delete(call)
  }

  abortAll() {
    const calls = [...this.#active]
    this.#active.clear()
    for (const call of calls) call.abort()
  }
}
