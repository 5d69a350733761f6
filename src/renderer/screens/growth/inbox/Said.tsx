import type { InboxMessage, InboxThreadView } from '@quorvane/api-server'
import { Empty } from '../../../components/ReadState.tsx'
import type { InboxActions } from '../../../data/inbox.data.ts'
import { formatDateTime } from '../../../lib/dates.ts'
import { Comment } from './Comment.tsx'
import styles from './inbox.module.css'

interface SaidProps {
  view: InboxThreadView
  actions: InboxActions
  answered: string | null
  onAnswer(commentId: string): void
}

/** What was said in a thread. */
export function Said({
  view: { thread, post, messages, comments, mention, connected },
  actions,
  answered,
  onAnswer,
}: SaidProps) {
  if (messages)
    return (
      <section aria-label="Messages" className={styles.messages}>
        {messages.length === 0 && <Empty>No messages.</Empty>}
        {messages.map(message => (
          <Message key={message.id} message={message} participant={thread.participant} />
        ))}
      </section>
    )
  if (mention)
    return (
      <section aria-label="Mention" className={styles.messages}>
        <article>
          <header>
            {mention.author} · <time dateTime={mention.createdAt}>{formatDateTime(mention.createdAt)}</time>
          </header>
          <p>{mention.text}</p>
        </article>
      </section>
    )
  return (
    <>
      {post && <blockquote className={styles.post}>{post}</blockquote>}
      <section aria-label="Comments" className={styles.comments}>
        {comments?.length === 0 && <Empty>No comments.</Empty>}
        {comments?.map(comment => (
          <Comment
            key={comment.id}
            threadId={thread.id}
            comment={comment}
            actions={actions}
            connected={connected}
            answered={answered}
            onAnswer={onAnswer}
          />
        ))}
      </section>
    </>
  )
}

const Message = ({
  message: { direction, senderName, createdAt, text },
  participant,
}: {
  message: InboxMessage
  participant: string
}) => (
  <article data-own={direction === 'out' || undefined}>
    <header>
      {direction === 'out' ? 'You' : senderName || participant} ·{' '}
      <time dateTime={createdAt}>{formatDateTime(createdAt)}</time>
    </header>
    <p>{text || 'A message without text.'}</p>
  </article>
)
