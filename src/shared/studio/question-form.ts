/*
 * Turns an unknown value into a checked question form, or throws an error that names the first
 * field at fault. The title and intro are checked first, then the questions in their order, all
 * against one set of ids, so that a repeat is found across the whole form. The result is built
 * anew from trimmed texts, and unknown keys of the input are dropped. The type guard runs the same
 * parser and keeps only whether it threw.
 */
import { isRecord } from './record.ts'

/** Questions with which the design author may end a turn. */
export interface StudioQuestionForm {
  title: string
  intro?: string
  questions: StudioQuestion[]
}

export interface ChoiceQuestion {
  id: string
  label: string
  kind: 'single' | 'multi'
  options: string[]
}

export type StudioQuestion =
  ChoiceQuestion | { id: string; label: string; kind: 'text' } | { id: string; label: string; kind: 'file' }

/** Characters of trimmed texts, and counts. */
export const STUDIO_QUESTION_LIMITS = {
  title: 80,
  intro: 200,
  questions: 8,
  label: 120,
  options: 6,
  option: 80,
  id: /^[a-z0-9][a-z0-9_-]{0,39}$/,
}
const LIMITS = STUDIO_QUESTION_LIMITS

/**
 * Anything but a string counts as blank, so 5 and "  " fail with the same message. The length is
 * taken after trimming: 80 letters with spaces around them pass as a title, 81 letters do not.
 */
function boundedText(value: unknown, name: string, max: number): string {
  const text = typeof value === 'string' ? value.trim() : ''
  if (!text) throw new Error(`${name} must be non-empty text`)
  if (text.length > max) throw new Error(`${name} must be at most ${max} characters`)
  return text
}

/** The messages reach the author, who then corrects the form. */
export function parseStudioQuestionForm(value: unknown): StudioQuestionForm {
  if (!isRecord(value)) throw new Error('questions form must be an object')
  const title = boundedText(value.title, 'title', LIMITS.title)
  // An intro of null counts as absent, while a blank one is refused.
  const intro = value.intro == null ? undefined : boundedText(value.intro, 'intro', LIMITS.intro)
  const { questions } = value
  // The message spells out the numbers, so it has to change together with the limit.
  if (!Array.isArray(questions) || questions.length < 1 || questions.length > LIMITS.questions)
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
  if (typeof id !== 'string' || !LIMITS.id.test(id))
    throw new Error(`${where}.id must be a lowercase slug such as "fidelity"`)
  if (ids.has(id)) throw new Error(`${where}.id "${id}" is already used`)
  ids.add(id)
  const label = boundedText(value.label, `${where}.label`, LIMITS.label)
  switch (kind) {
    case 'text':
    case 'file':
      // Null, a missing list and an empty one are tolerated and left out of the result; a list
      // with entries is refused rather than silently lost.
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
  if (!Array.isArray(options) || options.length < 2 || options.length > LIMITS.options)
    throw new Error(`${where}.options must list 2 to 6 choices`)
  const choices = options.map((option, index) =>
    boundedText(option, `${where}.options[${index}]`, LIMITS.option),
  )
  // Compared after trimming, so "Blue" and "Blue " collide, while "Blue" and "blue" are two
  // choices.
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
