// What Codex asks of the founder: leave to do something outside its sandbox, and questions.
import type { AskFounder } from '../founder.ts'
import type { FileChange, LaterQuestion, Requests, Tell } from './protocol.ts'

interface Turn {
  folder: string
  ask: AskFounder
  /** The changes that an item announced. */
  changesOf(itemId: string): FileChange[]
  /** More words for the working agent. */
  say(text: string): Promise<unknown>
}

const quoted = (text: string) => `'${text.replaceAll("'", `'\\''`)}'`

export function codexRequests({ folder, ask, changesOf, say }: Turn) {
  async function permission(id: string, toolName: string, input: Record<string, unknown>) {
    const { decision, message } = await ask({ id, asks: 'permission', toolName, input })
    if (decision !== 'deny') return { decision: 'accept' }
    // A refusal has no room for the reason.
    if (message) await say(`I did not allow this: ${message}`)
    return { decision: 'decline' }
  }

  async function question({ itemId, questions }: Requests['item/tool/requestUserInput']) {
    const answers = await askQuestions(ask, itemId, questions)
    const given = questions.map(({ id, question }) => [
      id,
      { answers: answers[question] ? [answers[question]] : [] },
    ])
    return { answers: Object.fromEntries(given) }
  }

  return async (asked: Tell<Requests>): Promise<object> => {
    switch (asked.method) {
      case 'item/commandExecution/requestApproval': {
        const { itemId, approvalId, command, reason, kind, cwd } = asked.params
        // The same words may remove something else in another folder.
        const way = kind === 'command' && cwd && cwd !== folder ? `cd ${quoted(cwd)} && ` : ''
        const input = { command: `${way}${command ?? ''}`, description: reason ?? '' }
        return permission(approvalId ?? itemId, 'Bash', input)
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

interface Question {
  question: string
  header?: string
  options: { label: string; description?: string }[] | null
}

async function askQuestions(ask: AskFounder, id: string, questions: Question[]) {
  const input = {
    questions: questions.map(({ options, ...question }) => ({
      ...question,
      multiSelect: false,
      options: options ?? [],
    })),
  }
  const { answers = {} } = await ask({ id, asks: 'question', toolName: 'AskUserQuestion', input })
  return answers
}

/** The founder's answers as the message that the agent expects. */
export async function answerLater(ask: AskFounder, id: string, questions: LaterQuestion[]) {
  const asked = questions.map(({ title, options }) => ({
    question: title,
    options: (options ?? []).map(label => ({ label })),
  }))
  const answers = await askQuestions(ask, id, asked)
  return asked.map(({ question }) => `${question}\n${answers[question] ?? '(no answer)'}`).join('\n\n')
}
