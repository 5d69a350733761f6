import { ownDrafts } from '../../data/drafts/own-drafts.ts'
import type { PromptQuestion } from '../../data/run-prompt.model.ts'

export interface PromptAnswer {
  decision: 'allow' | 'allow_session' | 'deny'
  /** Why it was denied, when the founder said so. */
  message?: string
  /** Question text to answer text. */
  answers?: Record<string, string>
}

/** What was typed and picked, but not answered yet. */
export interface PromptDraft {
  reason?: string
  replies?: readonly Reply[]
}
export const promptDrafts = ownDrafts<PromptDraft>('qv:prompt')

/** What the founder chose and typed for one question. */
export interface Reply {
  picked: readonly string[]
  other: string
}
export const NO_REPLY: Reply = { picked: [], other: '' }

export function pick({ picked, other }: Reply, { multiSelect }: PromptQuestion, label: string): Reply {
  if (picked.includes(label)) return { picked: picked.filter(one => one !== label), other }
  return { picked: multiSelect ? [...picked, label] : [label], other }
}

/** One's own words take the place of the options. */
const answerOf = ({ picked, other }: Reply) => other.trim() || picked.join(', ')

/** Null while any question has no answer. */
export function answersTo(
  questions: readonly PromptQuestion[],
  replies: readonly Reply[],
): Record<string, string> | null {
  const answers = questions.map(
    ({ question }, index) => [question, answerOf(replies[index] ?? NO_REPLY)] as const,
  )
  return answers.every(([, answer]) => answer) ? Object.fromEntries(answers) : null
}
