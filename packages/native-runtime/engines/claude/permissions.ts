import type { CanUseTool } from '@anthropic-ai/claude-agent-sdk'
import type { AskFounder } from '../founder.ts'

const QUESTION = 'AskUserQuestion'

/** The tool's questions and requests go to the founder. */
export const askingPermission =
  (ask: AskFounder): CanUseTool =>
  async (toolName, input, { toolUseID }) => {
    const isQuestion = toolName === QUESTION
    const asks = isQuestion ? 'question' : 'permission'
    const { decision, message, answers } = await ask({ id: toolUseID, asks, toolName, input })
    if (decision !== 'deny') {
      return { behavior: 'allow', updatedInput: isQuestion ? { ...input, answers: answers ?? {} } : input }
    }
    const refusal = isQuestion ? 'The founder did not answer.' : 'The founder did not allow this.'
    return { behavior: 'deny', message: message ? `${refusal} They said: ${message}` : refusal }
  }
