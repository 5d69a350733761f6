// Questions and permissions on their way to the founder and back.
import type { PromptAnswer } from '@quorvane/api-server'
import type { AgentPrompt } from '../engines/engine.ts'

interface Open {
  answer(answer: PromptAnswer): void
  giveUp(): void
}

export function createFounderPrompts(tell: (prompt: AgentPrompt) => void) {
  const open = new Map<string, Open>()
  let ended = false

  return {
    ask: (prompt: AgentPrompt) =>
      new Promise<PromptAnswer>((answer, reject) => {
        const giveUp = () => reject(new Error('The turn ended before the founder answered.'))
        if (ended) return giveUp()
        open.set(prompt.id, { answer, giveUp })
        tell(prompt)
      }),
    /** An answer may come twice; the first counts. */
    hear(promptId: string, answer: PromptAnswer): boolean {
      open.get(promptId)?.answer(answer)
      return open.delete(promptId)
    },
    waiting: () => [...open.keys()],
    end() {
      ended = true
      for (const prompt of open.values()) prompt.giveUp()
      open.clear()
    },
  }
}
