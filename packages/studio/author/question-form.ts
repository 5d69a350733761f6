// How the design author sees its question form: as the input of a tool, and later as text in the conversation.
import { STUDIO_QUESTION_LIMITS as LIMITS, type StudioQuestionForm } from '@shared/studio/question-form.ts'

const text = (maxLength: number) => ({ type: 'string', maxLength })

/** Tells the author the shape; `parseStudioQuestionForm` decides. */
export const studioQuestionFormJsonSchema = {
  type: 'object',
  additionalProperties: false,
  required: ['title', 'questions'],
  properties: {
    title: text(LIMITS.title),
    intro: text(LIMITS.intro),
    questions: {
      type: 'array',
      minItems: 1,
      maxItems: LIMITS.questions,
      items: {
        type: 'object',
        additionalProperties: false,
        required: ['id', 'label', 'kind'],
        properties: {
          id: { type: 'string', pattern: LIMITS.id.source },
          label: text(LIMITS.label),
          kind: { type: 'string', enum: ['single', 'multi', 'text', 'file'] },
          options: { type: 'array', maxItems: LIMITS.options, items: text(LIMITS.option) },
        },
      },
    },
  },
}

export const studioQuestionFormText = ({ title, questions }: StudioQuestionForm): string =>
  [
    `Questions sent: "${title}"`,
    ...questions.map(question => {
      const options = 'options' in question ? `: ${question.options.join(' | ')}` : ''
      return `- ${question.label} (${question.kind})${options}`
    }),
  ].join('\n')
