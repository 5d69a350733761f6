import type { FailureReason } from './engines/engine.ts'

/** An agent tool that can't serve, in a sentence that says what to do. */
export class RuntimeNotReady extends Error {
  constructor(
    readonly reason: FailureReason,
    message: string,
  ) {
    super(message)
  }
}
