import { Button } from '../../components/Button.tsx'
import type { PromptQuestion, RunPrompt } from '../../data/run-prompt.model.ts'
import { counted } from '../../lib/counted.ts'
import styles from './PromptCard.module.css'
import {
  answerOf,
  answersTo,
  chosen,
  NO_REPLY,
  type PromptAnswer,
  pick,
  type Reply,
  usePromptDraft,
} from './prompt-answer.ts'

export function QuestionPrompt({
  prompt,
  deciding,
  onDecide,
}: {
  prompt: RunPrompt
  deciding: boolean
  onDecide(answer: PromptAnswer): void
}) {
  const { questions } = prompt
  const draft = usePromptDraft(prompt)
  const replies = draft.value?.replies ?? []
  const answers = answersTo(questions, replies)
  const reply = (index: number, next: Reply) =>
    draft.write({ replies: questions.map((_, at) => (at === index ? next : (replies[at] ?? NO_REPLY))) })
  const isOpen = (question: PromptQuestion, index: number) => !answerOf(replies[index] ?? NO_REPLY, question)
  const open = questions.filter(isOpen).length
  return (
    <form
      className={styles.form}
      onSubmit={event => {
        event.preventDefault()
        if (answers && !deciding) onDecide({ decision: 'allow', answers })
      }}
    >
      <fieldset aria-label="Questions" className={styles.questions}>
        {questions.map((question, index) => (
          <Question
            key={index}
            question={question}
            reply={replies[index] ?? NO_REPLY}
            disabled={deciding}
            onReply={next => reply(index, next)}
          />
        ))}
      </fieldset>
      <div className={styles.row} data-end>
        {open > 0 && open < questions.length && (
          <span className={styles.topic}>{counted(open, 'question')} left</span>
        )}
        <Button variant="primary" type="submit" disabled={deciding || !answers}>
          Answer
        </Button>
      </div>
    </form>
  )
}

function Question({
  question,
  reply,
  disabled,
  onReply,
}: {
  question: PromptQuestion
  reply: Reply
  disabled: boolean
  onReply(reply: Reply): void
}) {
  const { header, options, multiSelect } = question
  return (
    <fieldset aria-label={question.question} disabled={disabled} className={styles.question}>
      {header && <p className={styles.topic}>{header}</p>}
      <p className={styles.asked}>{question.question}</p>
      {multiSelect && options.length > 1 && <p className={styles.topic}>Choose one or more</p>}
      <div className={styles.options} data-cards={options.some(option => option.description) || undefined}>
        {options.map(({ label, description }) => (
          <button
            key={label}
            type="button"
            aria-pressed={chosen(reply, question).includes(label)}
            className={styles.option}
            onClick={() => onReply(pick(reply, question, label))}
          >
            {label}
            {description && <span>{description}</span>}
          </button>
        ))}
      </div>
      <input
        value={reply.other}
        onChange={event => onReply({ ...reply, other: event.target.value })}
        placeholder="Other…"
        aria-label={`Other answer to: ${question.question}`}
        className={styles.input}
      />
    </fieldset>
  )
}
