// What Codex asks of the founder: leave to do something outside its sandbox, and questions.
import type { AgentEvent } from '../engine.ts'
import { type AskFounder, commandIn } from '../founder.ts'
import type { FileChange, LaterQuestion, Requests, Tell } from './protocol.ts'

interface Room {
  ask: AskFounder
  emit(event: AgentEvent): void
}

interface Turn extends Room {
  folder: string
  /** The changes that an item announced. */
  changesOf(itemId: string): FileChange[]
  /** More words for the working agent. */
  say(text: string): Promise<unknown>
}

export function codexRequests({ folder, ask, emit, changesOf, say }: Turn) {
  async function permission(id: string, toolName: string, input: Record<string, unknown>) {
    const { decision, message } = await ask({ id, asks: 'permission', toolName, input })
    if (decision !== 'deny') return { decision: 'accept' }
    // A refusal has no room for the reason.
    if (message) await say(`I did not allow this: ${message}`)
    return { decision: 'decline' }
  }

  async function question({ itemId, questions }: Requests['item/tool/requestUserInput']) {
    const answers = await askQuestions({ ask, emit }, itemId, questions)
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
        const input = {
          command: commandIn(command ?? '', kind === 'command' ? cwd : null, folder),
          description: reason ?? '',
        }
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

/** Codex tells of these as of no other call, so the question and its answer are put into the conversation here. */
async function askQuestions({ ask, emit }: Room, id: string, questions: Question[]) {
  const input = {
    questions: questions.map(({ options, ...question }) => ({
      ...question,
      multiSelect: false,
      options: options ?? [],
    })),
  }
  emit({ kind: 'tool-call', id, agent: null, tool: 'codex/request_user_input', input })
  const { answers = {}, message } = await ask({ id, asks: 'question', toolName: 'AskUserQuestion', input })
  const given = Object.fromEntries(
    questions.flatMap(({ question }) => {
      const said = answers[question] ?? message
      return said ? [[question, said]] : []
    }),
  )
  emit({ kind: 'tool-result', id, output: asText(questions, given), isError: false })
  return given
}

/** The founder's answers as the message that the agent expects. */
export async function answerLater(room: Room, id: string, questions: LaterQuestion[]) {
  const asked = questions.map(({ title, options }) => ({
    question: title,
    options: (options ?? []).map(label => ({ label })),
  }))
  return asText(asked, await askQuestions(room, `${id}/questions`, asked))
}

const asText = (questions: Pick<Question, 'question'>[], answers: Record<string, string>) =>
  questions.map(({ question }) => `${question}\n${answers[question] ?? '(no answer)'}`).join('\n\n')
