import type { PromptAnswer } from '@quorvane/api-server'
import { isTooDeep } from '@quorvane/operating-contracts'
import type { AgentPrompt, TurnHost } from './engine.ts'

/** Words about a request that differ each time it is made. */
const ASIDE = new Set(['description', 'reason'])

interface Place {
  folder: string
  /** By which a harmless git command does more than it says. */
  gitSettings: string[]
}

/** Asks the founder, and not again for what was allowed for good: exactly the same request, where it does the same. */
export function askingFounder({ ask, allowed = new Set() }: TurnHost, { folder, gitSettings }: Place) {
  return async (prompt: AgentPrompt): Promise<PromptAnswer> => {
    if (isTooDeep(prompt.input))
      return {
        decision: 'deny',
        message: 'This is nested too deeply to be shown to them. Ask for less at once.',
      }
    const request = JSON.stringify([folder, gitSettings, prompt.toolName, prompt.input], (key, value) =>
      ASIDE.has(key) ? undefined : value,
    )
    if (prompt.asks === 'permission' && allowed.has(request)) return { decision: 'allow' }
    const answer = await ask(prompt.toolName === 'Bash' ? withSettings(prompt, gitSettings) : prompt)
    if (answer.decision === 'allow_session') allowed.add(request)
    return answer
  }
}

/** A command as the founder is asked for it: in another folder than the turn's, the same words may remove other things. */
export const commandIn = (command: string, at: string | null | undefined, folder: string) =>
  at && at !== folder ? `cd ${quoted(at)} && ${command}` : command

const quoted = (text: string) => `'${text.replaceAll("'", `'\\''`)}'`

/** Any command may run git, and the founder answers for what that starts. */
function withSettings(prompt: AgentPrompt, settings: string[]): AgentPrompt {
  if (!settings.length) return prompt
  const warning = `If this runs git, it does more here than it says: ${settings.join('; ')}`
  const description = [warning, prompt.input.description].filter(Boolean).join('\n')
  return { ...prompt, input: { ...prompt.input, description } }
}

export type AskFounder = ReturnType<typeof askingFounder>
