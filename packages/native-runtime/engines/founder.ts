import type { PromptAnswer } from '@quorvane/api-server'
import { isTooDeep } from '@quorvane/operating-contracts'
import type { AgentPrompt, TurnHost } from './engine.ts'

/** Words about a request that differ each time it is made. */
const ASIDE = new Set(['description', 'reason'])

/** Asks the founder, and not again for what was allowed for the rest of the turn: exactly the same request. */
export function askingFounder({ ask }: TurnHost) {
  const allowed = new Set<string>()
  return async (prompt: AgentPrompt): Promise<PromptAnswer> => {
    if (isTooDeep(prompt.input))
      return {
        decision: 'deny',
        message: 'This is nested too deeply to be shown to them. Ask for less at once.',
      }
    const request = JSON.stringify([prompt.toolName, prompt.input], (key, value) =>
      ASIDE.has(key) ? undefined : value,
    )
    if (prompt.asks === 'permission' && allowed.has(request)) return { decision: 'allow' }
    const answer = await ask(prompt)
    if (answer.decision === 'allow_session') allowed.add(request)
    return answer
  }
}
export type AskFounder = ReturnType<typeof askingFounder>
