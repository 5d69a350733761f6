import type { JsonObject, RunPromptRecord } from '@quorvane/api-server'
import { listOf, recordOf, textOf, wordsOf } from './loose.ts'
import { isoTime } from './times.ts'

export interface PromptQuestion {
  question: string
  header: string | null
  multiSelect: boolean
  options: { label: string; description: string | null }[]
}

/** A question or permission that a running turn waits on. */
export interface RunPrompt {
  id: string
  runId: string
  kind: RunPromptRecord['kind']
  toolName: string
  createdAt: string
  summary: string
  detail: string | null
  /** What an answer allows beyond that: the rest of a long detail, and smaller settings. */
  more: string | null
  questions: PromptQuestion[]
  build?: RunPromptRecord['build']
  room?: RunPromptRecord['room']
  missionId?: string | null
  missionTitle?: string | null
}

const DETAIL_CAP = 2_000

const promptQuestions = (input: JsonObject): PromptQuestion[] =>
  listOf(input.questions)
    .map(recordOf)
    .flatMap(entry => {
      const question = wordsOf(entry.question)
      if (!question) return []
      const options = listOf(entry.options)
        .map(recordOf)
        .map(({ label, description }) => ({ label: textOf(label) ?? '', description: textOf(description) }))
      return { question, header: textOf(entry.header), multiSelect: entry.multiSelect === true, options }
    })

type Asked = Pick<RunPrompt, 'summary' | 'detail' | 'more'>

function permission(toolName: string, input: JsonObject): Asked {
  /** `shown` are the members that summary and text hold. */
  const asks = (summary: unknown, text: string | null, shown: string[]): Asked => {
    const others = Object.entries(input).filter(([name]) => !shown.includes(name))
    const cut = text?.slice(DETAIL_CAP) ?? ''
    const more = [cut, ...others.map(([name, value]) => `${name}: ${JSON.stringify(value)}`)]
    return {
      summary: textOf(summary) ?? toolName,
      detail: text?.slice(0, DETAIL_CAP) ?? null,
      more: cut || others.length ? more.join('\n') : null,
    }
  }
  switch (toolName) {
    case 'Bash':
      return asks(input.command, textOf(input.description), ['command', 'description'])
    case 'Edit': {
      const change = `- ${textOf(input.old_string) ?? ''}\n+ ${textOf(input.new_string) ?? ''}`
      return asks(input.file_path, change, ['file_path', 'old_string', 'new_string'])
    }
    case 'Write':
      return asks(input.file_path, wordsOf(input.content), ['file_path', 'content'])
    default:
      return asks(null, JSON.stringify(input, null, 2), Object.keys(input))
  }
}

export function mapRunPrompt(row: RunPromptRecord): RunPrompt {
  const input = recordOf(row.request.input)
  const questions = row.kind === 'question' ? promptQuestions(input) : []
  const asked =
    row.kind === 'question'
      ? { summary: questions[0]?.question ?? 'Claude has a question', detail: null, more: null }
      : permission(row.toolName, input)
  return {
    id: row.id,
    runId: row.runId,
    kind: row.kind,
    toolName: row.toolName,
    createdAt: isoTime(row.createdAt),
    ...asked,
    questions,
    ...(row.build && { build: row.build }),
    ...(row.room && { room: row.room }),
    ...('missionId' in row && { missionId: row.missionId, missionTitle: row.missionTitle ?? null }),
  }
}
