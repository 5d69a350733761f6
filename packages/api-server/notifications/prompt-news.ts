import type { JsonObject } from '../records.ts'
import type { News } from './notify.ts'

const firstText = (...values: unknown[]) =>
  values.find((value): value is string => typeof value === 'string' && value.trim() !== '')

/** What a waiting turn wants to know. A room may ask twice: only the matter itself tells the two apart. */
export function promptNews(
  { asks, toolName, input }: { asks: 'question' | 'permission'; toolName: string; input: JsonObject },
  room: string,
): Pick<News, 'title' | 'body'> {
  const questions = Array.isArray(input.questions)
    ? (input.questions as ({ question?: unknown } | null)[])
    : []
  const matter =
    asks === 'question'
      ? firstText(questions[0]?.question)
      : firstText(input.description, input.command, input.file_path, toolName)
  return {
    title: asks === 'question' ? 'The agent has a question' : 'The agent asks for permission',
    body: [matter, room].filter(Boolean).join(' · '),
  }
}
