import { isRecord } from './record.ts'

/** Questions with which the design author may end a turn. */
export interface StudioQuestionForm {
  title: string
  intro?: string
  questions: StudioQuestion[]
}

export type StudioQuestion =
  | { id: string; label: string; kind: 'single' | 'multi'; options: string[] }
  | { id: string; label: string; kind: 'text' | 'file' }

function boundedText(value: unknown, name: string, max: number): string {
  const text = typeof value === 'string' ? value.trim() : ''
  if (!text) throw new Error(`${name} must be non-empty text`)
  if (text.length > max) throw new Error(`${name} must be at most ${max} characters`)
  return text
}

/** The messages reach the author, who then corrects the form. */
export function parseStudioQuestionForm(value: unknown): StudioQuestionForm {
  if (!isRecord(value)) throw new Error('questions form must be an object')
  const title = boundedText(value.title, 'title', 80)
  const intro = value.intro == null ? undefined : boundedText(value.intro, 'intro', 200)
  const { questions } = value
  if (!Array.isArray(questions) || questions.length < 1 || questions.length > 8)
    throw new Error('questions must list 1 to 8 questions')
  const ids = new Set<string>()
  return {
    title,
    ...(intro !== undefined && { intro }),
    questions: questions.map((question, index) => parseQuestion(question, `questions[${index}]`, ids)),
  }
}

function parseQuestion(value: unknown, where: string, ids: Set<string>): StudioQuestion {
  if (!isRecord(value)) throw new Error(`${where} must be an object`)
  const { id, kind, options } = value
  if (typeof id !== 'string' || !/^[a-z0-9][a-z0-9_-]{0,39}$/.test(id))
    throw new Error(`${where}.id must be a lowercase slug such as "fidelity"`)
  if (ids.has(id)) throw new Error(`${where}.id "${id}" is already used`)
  ids.add(id)
  const label = boundedText(value.label, `${where}.label`, 120)
  switch (kind) {
    case 'text':
    case 'file':
      if (options != null && !(Array.isArray(options) && options.length === 0))
        throw new Error(`${where}.options is only for single and multi questions`)
      return { id, label, kind }
    case 'single':
    case 'multi':
      return { id, label, kind, options: parseChoices(options, where) }
    default:
      throw new Error(`${where}.kind must be single, multi, text or file`)
  }
}

function parseChoices(options: unknown, where: string): string[] {
  if (!Array.isArray(options) || options.length < 2 || options.length > 6)
    throw new Error(`${where}.options must list 2 to 6 choices`)
  const choices = options.map((option, index) => boundedText(option, `${where}.options[${index}]`, 80))
  if (new Set(choices).size !== choices.length) throw new Error(`${where}.options must be distinct`)
  return choices
}

export function isStudioQuestionForm(value: unknown): value is StudioQuestionForm {
  try {
    parseStudioQuestionForm(value)
    return true
  } catch {
    return false
  }
}
