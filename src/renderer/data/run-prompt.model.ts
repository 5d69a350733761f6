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
  questions: PromptQuestion[]
  build?: RunPromptRecord['build']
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

function permission(toolName: string, input: JsonObject): { summary: string; detail: string | null } {
  switch (toolName) {
    case 'Bash':
      return { summary: textOf(input.command) ?? toolName, detail: textOf(input.description) }
    case 'Edit': {
      const change = `- ${textOf(input.old_string) ?? ''}\n+ ${textOf(input.new_string) ?? ''}`
      return { summary: textOf(input.file_path) ?? toolName, detail: change.slice(0, DETAIL_CAP) }
    }
    case 'Write':
      return {
        summary: textOf(input.file_path) ?? toolName,
        detail: wordsOf(input.content)?.slice(0, DETAIL_CAP) ?? null,
      }
    default:
      return { summary: toolName, detail: JSON.stringify(input, null, 2).slice(0, DETAIL_CAP) }
  }
}

export function mapRunPrompt(row: RunPromptRecord): RunPrompt {
  const input = recordOf(row.request.input)
  const questions = row.kind === 'question' ? promptQuestions(input) : []
  const asked =
    row.kind === 'question'
      ? { summary: questions[0]?.question ?? 'Claude has a question', detail: null }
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
    ...('missionId' in row && { missionId: row.missionId, missionTitle: row.missionTitle ?? null }),
  }
}
