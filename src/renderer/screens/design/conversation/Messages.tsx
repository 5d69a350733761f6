import { attachmentKindLabel } from '@shared/studio/attachment-kinds.ts'
import { studioFailureMessage } from '@shared/studio/failure-message.ts'
import { failureReasons } from '@shared/studio/failure-reasons.ts'
import type {
  ConversationAttachment,
  ConversationMessage,
  ConversationReceipt,
  WorkspacePageEntry,
} from '@shared/studio/project.ts'
import { memo, type ReactNode, useEffect, useRef } from 'react'
import { Button } from '../../../components/Button.tsx'
import { Chip } from '../../../components/Chip.tsx'
import { MarkdownLite } from '../../../components/markdown/Markdown.tsx'
import { formatDateTime } from '../../../lib/dates.ts'
import type { Generation } from '../studio/generation.ts'
import styles from './conversation.module.css'
import { studioConversationText } from './conversation-text.ts'
import type { DesignTalk, TurnFailure } from './design-talk.ts'
import { MessageImage } from './MessageImage.tsx'
import { formatDurationMs, withoutLegacyCost } from './message-text.ts'

interface Props {
  projectId: string
  talk: DesignTalk
  generation: Generation
  /** They give the screens of a failure their names. */
  pages: readonly WorkspacePageEntry[]
}

/** Older conversations kept a failure as words. */
const isFailed = ({ role, failure, content }: ConversationMessage) =>
  role === 'assistant' &&
  (failure !== undefined || content.startsWith('Workspace kept as a recoverable draft'))

export function Messages({ projectId, talk, generation, pages }: Props) {
  const { messages, failure, questions } = talk
  const { busy, workspacePhase, note } = generation
  const last = messages.at(-1)
  const isLastFailed = last !== undefined && isFailed(last)

  const list = useRef<HTMLDivElement>(null)
  const end = `${messages.length} ${failure?.message}`
  // The list counts from its end, so that pictures that load late and the notes of a turn move nobody who reads on top.
  // biome-ignore lint/correctness/useExhaustiveDependencies: whatever comes last is what is read
  useEffect(() => {
    if (list.current) list.current.scrollTop = 0
  }, [end])

  return (
    <div ref={list} role="log" aria-label="Messages" className={styles.messages}>
      <div>
        {messages.map(message => (
          <Message
            key={message.id}
            projectId={projectId}
            message={message}
            pages={pages}
            failure={message === last && isLastFailed ? failure?.message : undefined}
            asks={message.id === questions?.id}
          >
            {message.id === questions?.id && questions.hidden && (
              <Button variant="quiet" size="small" onClick={questions.show}>
                Open questions
              </Button>
            )}
            {message === last && isLastFailed && failure && <Retry {...failure} />}
          </Message>
        ))}
        {failure && !isLastFailed && (
          <article role="status" className={styles.message}>
            <p className={styles.author}>Quorvane</p>
            <p>{failure.message}</p>
            <Reasons reasons={failure.reasons} />
            <Retry {...failure} />
          </article>
        )}
        {busy && workspacePhase && (
          <div role="status" className={styles.progress}>
            <p>{workspacePhase.charAt(0).toUpperCase() + workspacePhase.slice(1)}</p>
            {note && <p className={styles.note}>{studioConversationText(note)}</p>}
          </div>
        )}
      </div>
    </div>
  )
}

const Retry = ({ disabled, onRetry }: TurnFailure) => (
  <Button size="small" disabled={disabled} onClick={onRetry}>
    Retry
  </Button>
)

const Reasons = ({ reasons }: { reasons: readonly string[] }) =>
  reasons.map(reason => (
    <p key={reason} className={styles.reason}>
      {studioConversationText(reason)}
    </p>
  ))

/** The text of a Word document was put beside it for the designer. */
const isSentByFounder = (
  { name }: ConversationAttachment,
  _: number,
  all: readonly ConversationAttachment[],
) => !all.some(other => name === `${other.name}.md`)

interface MessageProps {
  projectId: string
  message: ConversationMessage
  pages: Props['pages']
  failure: string | undefined
  asks: boolean
  children: ReactNode
}

function Message({ projectId, message, pages, failure, asks, children }: MessageProps) {
  const {
    role,
    createdAt,
    contextCompacted,
    selections,
    attachments,
    documents,
    earlierFaults,
    receipt,
    questions,
  } = message
  const isFounder = role === 'user'
  return (
    <article className={styles.message} data-founder={isFounder || undefined}>
      {contextCompacted && <p className={styles.compacted}>Context compacted</p>}
      <p className={styles.author}>
        {message.fromInitiative ? 'Initiative' : isFounder ? 'You' : 'Quorvane'}
        <time dateTime={createdAt}>{formatDateTime(createdAt)}</time>
      </p>
      {isFounder ? (
        <p className={styles.words}>{message.content}</p>
      ) : (
        <>
          <AuthorWords message={message} failure={failure} />
          {message.failure && message.failure.stage !== 'cancelled' && (
            <Reasons reasons={failureReasons(message.failure.message, pages)} />
          )}
        </>
      )}
      {selections && selections.length > 0 && (
        <p className={styles.chips}>
          {selections.map((label, index) => (
            <Chip key={index}>{label}</Chip>
          ))}
        </p>
      )}
      {attachments && (
        <div className={styles.images}>
          {attachments.map((image, index) => (
            <MessageImage key={index} projectId={projectId} image={image} />
          ))}
        </div>
      )}
      {documents && (
        <ul aria-label="Documents" className={styles.chips}>
          {documents.filter(isSentByFounder).map(({ name, mediaType }, index) => (
            <li key={index} title={name} className={styles.file}>
              <b className={styles.kind}>{attachmentKindLabel(mediaType)}</b>
              <span>{name}</span>
            </li>
          ))}
        </ul>
      )}
      {earlierFaults && <p className={styles.note}>{earlierFaults.text}</p>}
      {receipt && !isFailed(message) && <Receipt receipt={receipt} />}
      {questions && (
        <p className={styles.note}>{asks ? 'Waiting on your answers' : `Asked: ${questions.title}`}</p>
      )}
      {children}
    </article>
  )
}

const AuthorWords = memo(({ message, failure }: Pick<MessageProps, 'message' | 'failure'>) => {
  const text = isFailed(message)
    ? (failure ?? studioFailureMessage(message.failure?.stage ?? 'generation', true))
    : withoutLegacyCost(message.content)
  return <MarkdownLite md={studioConversationText(text)} />
})
AuthorWords.displayName = 'AuthorWords'

function Receipt({ receipt: { changedFiles, latencyMs, timing } }: { receipt: ConversationReceipt }) {
  const parts = timing && {
    author: timing.authorMs,
    host: timing.hostMs,
    head: timing.headMs,
    mid: timing.midMs,
    tail: timing.tailMs,
  }
  const tooltip =
    parts &&
    Object.entries(parts)
      .map(([name, ms]) => `${name} ${formatDurationMs(ms)}`)
      .join(' · ')
  return (
    <p className={styles.receipt} data-tooltip={tooltip}>
      ✎ {changedFiles.length} files · {formatDurationMs(latencyMs)}
      {timing && ` · ${timing.apiCalls} calls · ${timing.renders + timing.boards} renders`}
    </p>
  )
}
