// What Codex asks of the founder: leave to do something outside its sandbox, and questions.
import type { AskFounder } from '../founder.ts'
import type { FileChange, Requests, Tell } from './protocol.ts'

/** `changesOf` answers the changes that an item announced. */
export function codexRequests(ask: AskFounder, changesOf: (itemId: string) => FileChange[]) {
  async function permission(id: string, toolName: string, input: Record<string, unknown>) {
    const { decision } = await ask({ id, asks: 'permission', toolName, input })
    return { decision: decision === 'deny' ? 'decline' : 'accept' }
  }

  async function question({ itemId, questions }: Requests['item/tool/requestUserInput']) {
    const input = {
      questions: questions.map(({ question, header, options }) => ({
        question,
        header,
        multiSelect: false,
        options: options ?? [],
      })),
    }
    const { answers = {} } = await ask({ id: itemId, asks: 'question', toolName: 'AskUserQuestion', input })
    const given = questions.map(({ id, question }) => [
      id,
      { answers: answers[question] ? [answers[question]] : [] },
    ])
    return { answers: Object.fromEntries(given) }
  }

  return async (asked: Tell<Requests>): Promise<object> => {
    switch (asked.method) {
      case 'item/commandExecution/requestApproval': {
        const { itemId, approvalId, command, reason } = asked.params
        return permission(approvalId ?? itemId, 'Bash', { command: command ?? '', description: reason ?? '' })
      }
      case 'item/fileChange/requestApproval': {
        const { itemId, reason } = asked.params
        const changes = changesOf(itemId)
        return permission(itemId, 'Write', {
          file_path: changes.map(({ path }) => path).join('\n'),
          content: changes.map(({ diff }) => diff).join('\n'),
          ...(reason && { reason }),
        })
      }
      case 'item/tool/requestUserInput':
        return question(asked.params)
      default:
        throw new Error('Quorvane does not answer this.')
    }
  }
}
