// Questions that a device answers at once, such as which commands its agent tool knows. They die with the server.
import { Refusal } from '../refusal.ts'
import type { Outcome } from './runners.ts'

interface Question {
  accountId: string
  settle(outcome: Outcome): void
}

export class Questions {
  readonly #open = new Map<string, Question>()

  /** Waits for the answer, and gives up with the sentence after a while. */
  ask(accountId: string, executionId: string, timeout: number, tooLate: string): Promise<unknown> {
    return new Promise((resolve, reject) => {
      const settle = (outcome: Outcome) => {
        clearTimeout(timer)
        this.#open.delete(executionId)
        if (outcome.kind === 'completed') resolve(outcome.result)
        else reject(new Refusal('PRECONDITION_FAILED', outcome.message))
      }
      const timer = setTimeout(() => settle({ kind: 'failed', message: tooLate }), timeout)
      this.#open.set(executionId, { accountId, settle })
    })
  }

  isOpen(executionId: string) {
    return this.#open.has(executionId)
  }

  /** Takes the answer to a question; false when nothing waits for it. */
  answer(accountId: string, executionId: string, outcome: Outcome): boolean {
    const question = this.#open.get(executionId)
    if (question?.accountId !== accountId) return false
    question.settle(outcome)
    return true
  }

  close() {
    for (const question of this.#open.values())
      question.settle({ kind: 'failed', message: 'The server is stopping.' })
  }
}
