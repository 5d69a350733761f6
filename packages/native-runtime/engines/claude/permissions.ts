import type { CanUseTool, HookCallback } from '@anthropic-ai/claude-agent-sdk'
import { type AskFounder, commandIn } from '../founder.ts'

const QUESTION = 'AskUserQuestion'

/** The tool's questions and requests go to the founder. Its commands stay in the folder that one before went to. */
export function askingPermission(ask: AskFounder, folder: string) {
  /** Where each command is about to run; the request itself doesn't tell. */
  const places = new Map<string, string>()
  const hearPlace: HookCallback = async (told, id) => {
    if (id) places.set(id, told.cwd)
    return {}
  }

  const canUseTool: CanUseTool = async (toolName, input, { toolUseID: id }) => {
    const isQuestion = toolName === QUESTION
    const asks = isQuestion ? 'question' : 'permission'
    const shown =
      typeof input.command === 'string'
        ? { ...input, command: commandIn(input.command, places.get(id), folder) }
        : input
    const { decision, message, answers } = await ask({ id, asks, toolName, input: shown })
    if (decision !== 'deny') {
      return { behavior: 'allow', updatedInput: isQuestion ? { ...input, answers: answers ?? {} } : input }
    }
    const refusal = isQuestion ? 'The founder did not answer.' : 'The founder did not allow this.'
    return { behavior: 'deny', message: message ? `${refusal} They said: ${message}` : refusal }
  }

  return { canUseTool, hooks: { PreToolUse: [{ matcher: 'Bash', hooks: [hearPlace] }] } }
}
