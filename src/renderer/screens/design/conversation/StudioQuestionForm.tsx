import { ATTACHMENT_ACCEPT } from '@shared/studio/attachment-kinds.ts'
import type { StudioAttachment } from '@shared/studio/generation.ts'
import type { ChoiceQuestion, StudioQuestionForm as Form } from '@shared/studio/question-form.ts'
import { useState } from 'react'
import { Button } from '../../../components/Button.tsx'
import { ComposerTextarea } from '../../../components/ComposerTextarea.tsx'
import { useFileDrop } from '../../../conversation/composer/file-drop.ts'
import { joinFiles, takeFiles } from './attachments.ts'
import type { DesignTalk } from './design-talk.ts'
import { FileTiles } from './FileTiles.tsx'
import {
  choose,
  chosen,
  EMPTY_STUDIO_ANSWERS,
  formatStudioAnswers,
  isSegmentedQuestion,
  type SendMode,
  typed,
} from './question-answers.ts'
import styles from './questions.module.css'
import { type StudioAnswersDraft, useStudioAnswers } from './studio-answers.ts'

interface Props {
  form: Form
  draftId: string
  disabled: boolean
  hidden: boolean
  onShowDesign: (() => void) | undefined
  onSend: DesignTalk['runTurn']
}

/** What the author asks before building. Everything may be skipped; the answers go as one message. */
export function StudioQuestionForm({ form, draftId, disabled, hidden, onShowDesign, onSend }: Props) {
  const draft = useStudioAnswers(draftId)
  const { selections: answers, save, files, setFiles } = draft
  const [problem, setProblem] = useState<string | null>(null)
  const [sending, setSending] = useState(false)
  const off = disabled || sending

  const attach = async (questionId: string, picked: File[]) => {
    if (off || picked.length === 0) return
    const taken = await takeFiles(
      picked,
      files.map(({ file }) => file),
    )
    let { problem } = taken
    setFiles(now => {
      const held = now.map(({ file }) => file)
      const joined = joinFiles(held, taken.added)
      problem ??= joined.problem
      return [...now, ...joined.attachments.slice(held.length).map(file => ({ questionId, file }))]
    })
    setProblem(problem)
  }

  const send = async (mode: SendMode) => {
    if (off) return
    setSending(true)
    const sent = draft.capture()
    const isSkipped = mode === 'decide'
    try {
      await onSend(
        formatStudioAnswers(form, isSkipped ? EMPTY_STUDIO_ANSWERS : sent.answers, mode),
        isSkipped ? [] : sent.attachments,
        sent.clear,
      )
    } finally {
      setSending(false)
    }
  }

  return (
    <section aria-label="Questions from the designer" hidden={hidden} className={styles.place}>
      <fieldset disabled={off} className={styles.card}>
        <header className={styles.head}>
          <div>
            <h2>{form.title}</h2>
            <p>{form.intro ?? "Skip anything and I'll decide."}</p>
          </div>
          {onShowDesign && (
            <Button variant="quiet" size="small" onClick={onShowDesign}>
              Show design
            </Button>
          )}
        </header>
        {form.questions.map(question => (
          <fieldset key={question.id} aria-label={question.label} className={styles.question}>
            <p className={styles.label}>{question.label}</p>
            {question.kind === 'text' ? (
              <ComposerTextarea
                aria-label={question.label}
                placeholder="Optional"
                className={styles.text}
                value={typed(answers, question.id)}
                onChange={({ target }) =>
                  save({ ...answers, text: { ...answers.text, [question.id]: target.value } })
                }
              />
            ) : question.kind === 'file' ? (
              <FileQuestion
                label={question.label}
                disabled={off}
                files={files.filter(({ questionId }) => questionId === question.id)}
                onFiles={picked => void attach(question.id, picked)}
                onRemove={gone => setFiles(now => now.filter(({ file }) => file !== gone))}
              />
            ) : (
              <Options
                question={question}
                chosen={chosen(answers, question.id)}
                onChoose={option => save(choose(answers, question, option))}
              />
            )}
          </fieldset>
        ))}
        {problem && (
          <p role="alert" className={styles.problem}>
            ▲ {problem}
          </p>
        )}
        <footer className={styles.foot}>
          <Button variant="quiet" onClick={() => void send('decide')}>
            Decide for me
          </Button>
          <Button onClick={() => void send('follow_up')}>Ask me follow-up questions</Button>
          <Button variant="primary" busy={sending} onClick={() => void send('send')}>
            Send answer
          </Button>
        </footer>
      </fieldset>
    </section>
  )
}

interface OptionsProps {
  question: ChoiceQuestion
  chosen: string[]
  onChoose(option: string): void
}

function Options({ question, chosen, onChoose }: OptionsProps) {
  const look = question.kind === 'multi' ? 'chips' : isSegmentedQuestion(question) ? 'segments' : 'list'
  return (
    <div className={styles[look]}>
      {question.options.map(option => (
        <button
          key={option}
          type="button"
          aria-pressed={chosen.includes(option)}
          onClick={() => onChoose(option)}
        >
          {option}
        </button>
      ))}
    </div>
  )
}

interface FileQuestionProps {
  label: string
  disabled: boolean
  files: StudioAnswersDraft['files']
  onFiles(files: File[]): void
  onRemove(file: StudioAttachment): void
}

function FileQuestion({ label, disabled, files, onFiles, onRemove }: FileQuestionProps) {
  const drop = useFileDrop(disabled ? undefined : onFiles)
  return (
    <>
      <label className={styles.drop} {...drop}>
        <b>Choose a file</b> or drag and drop
        <input
          type="file"
          multiple
          aria-label={label}
          accept={ATTACHMENT_ACCEPT}
          onChange={({ target }) => {
            onFiles([...(target.files ?? [])])
            target.value = ''
          }}
        />
      </label>
      <FileTiles files={files.map(({ file }) => file)} disabled={disabled} onRemove={onRemove} />
    </>
  )
}
