import type { StudioQuestion, StudioQuestionForm } from '@shared/studio/question-form.ts'
import { isRecord } from '@shared/studio/record.ts'

export interface StudioAnswers {
  choices: Record<string, string[]>
  text: Record<string, string>
  /** Names of the attached files. */
  files: Record<string, string[]>
}

export const EMPTY_STUDIO_ANSWERS: StudioAnswers = { choices: {}, text: {}, files: {} }

export type SendMode = 'send' | 'follow_up' | 'decide'

const own = <Value>(record: Record<string, Value>, id: string) =>
  Object.hasOwn(record, id) ? record[id] : undefined

export const chosen = (answers: Pick<StudioAnswers, 'choices'>, id: string) => own(answers.choices, id) ?? []
export const typed = (answers: Pick<StudioAnswers, 'text'>, id: string) => own(answers.text, id) ?? ''

const SEGMENT_MAX_OPTIONS = 3
const SEGMENT_MAX_CHARS = 24

export const isSegmentedQuestion = (question: StudioQuestion) =>
  question.kind === 'single' &&
  question.options.length <= SEGMENT_MAX_OPTIONS &&
  question.options.every(option => option.length <= SEGMENT_MAX_CHARS)

export function answerFor(question: StudioQuestion, answers: StudioAnswers): string | null {
  const { id } = question
  switch (question.kind) {
    case 'text':
      return typed(answers, id).trim() || null
    case 'file': {
      const names = own(answers.files, id) ?? []
      return names.length ? `attached ${names.join(', ')}` : null
    }
    default:
      return (
        chosen(answers, id)
          .filter(option => question.options.includes(option))
          .join(', ') || null
      )
  }
}

const headingOf = ({ title }: StudioQuestionForm) => `Answers to "${title}":`

export function formatStudioAnswers(
  form: StudioQuestionForm,
  answers: StudioAnswers,
  mode: SendMode,
): string {
  const heading = headingOf(form)
  if (mode === 'decide') return `${heading} all skipped. Decide everything and build now.`
  return [
    heading,
    ...form.questions.map(
      question => `- ${question.label}: ${answerFor(question, answers) ?? 'skipped, you decide'}`,
    ),
    ...(mode === 'follow_up' ? ['Ask me follow-up questions before building.'] : []),
  ].join('\n')
}

/** What goes along with words that the founder writes instead of sending the form: those may answer the rest. */
export function givenAnswers(form: StudioQuestionForm, answers: StudioAnswers): string {
  const given = form.questions.flatMap(question => {
    const answer = answerFor(question, answers)
    return answer ? [`- ${question.label}: ${answer}`] : []
  })
  return given.length ? [headingOf(form), ...given].join('\n') : ''
}

type Saved = Pick<StudioAnswers, 'choices' | 'text'>

const valuesOf = <Value>(value: unknown, is: (item: unknown) => item is Value): Record<string, Value> =>
  isRecord(value)
    ? Object.fromEntries(Object.entries(value).filter((entry): entry is [string, Value] => is(entry[1])))
    : {}

const isText = (value: unknown): value is string => typeof value === 'string'
const isTexts = (value: unknown): value is string[] => Array.isArray(value) && value.every(isText)

/** Answers as they were saved; what can't be read was never answered. */
export function readSelections(saved: string): Saved {
  try {
    const value: unknown = JSON.parse(saved)
    if (isRecord(value))
      return { choices: valuesOf(value.choices, isTexts), text: valuesOf(value.text, isText) }
  } catch {}
  return { choices: {}, text: {} }
}

/** Choosing what is chosen takes it back. */
export function choose(answers: Saved, question: StudioQuestion, option: string): Saved {
  const before = chosen(answers, question.id)
  const next = before.includes(option)
    ? before.filter(other => other !== option)
    : question.kind === 'multi'
      ? [...before, option]
      : [option]
  return { ...answers, choices: { ...answers.choices, [question.id]: next } }
}
