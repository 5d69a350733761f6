import type { InboxComment } from '@quorvane/api-server'
import { useState } from 'react'
import { Button } from '../../../components/Button.tsx'
import { TextArea } from '../../../components/fields/TextField.tsx'
import { showWhole } from '../../../components/in-sight.ts'
import { ownDrafts, useOwnDraft } from '../../../data/drafts/own-drafts.ts'
import type { InboxActions } from '../../../data/inbox.data.ts'
import { formatDateTime } from '../../../lib/dates.ts'
import { authorOf } from './inbox.model.ts'
import styles from './inbox.module.css'

interface CommentProps {
  threadId: string
  comment: InboxComment
  actions: InboxActions
  connected: boolean
  /** Which one the reply below answers. */
  answered: string | null
  onAnswer(commentId: string): void
}

const asides = ownDrafts<string>('qv:inbox-private-reply')

/** One comment with the replies to it. */
export function Comment({ comment, ...shared }: CommentProps) {
  const { threadId, actions, connected, answered, onAnswer } = shared
  const { id, own, createdAt, hidden, text, canHide, canPrivateReply, canReply, replies } = comment
  const aside = useOwnDraft(asides, `${threadId} ${id}`)
  const { busy } = actions
  const [chosen, setChosen] = useState<boolean | null>(null)
  /** Words that wait show themselves; put away, they are still there. */
  const isOpen = chosen ?? Boolean(aside.value)
  async function answerPrivately() {
    const sent = aside.capture()
    if (!(await actions.privateReply(id, aside.value!.trim()))) return
    sent.clearIfUnchanged()
    setChosen(null)
  }
  return (
    <article>
      <header>
        <b>{authorOf(comment)}</b>
        {createdAt && <time dateTime={createdAt}>{formatDateTime(createdAt)}</time>}
        {hidden && <span>Hidden</span>}
      </header>
      <p ref={id === answered ? showWhole : null}>{text}</p>
      {!own && (
        <div className={styles.acts}>
          {connected && canHide && !hidden && (
            <Button size="small" variant="quiet" disabled={busy} onClick={() => actions.hide(id)}>
              Hide
            </Button>
          )}
          {connected && canPrivateReply && (
            <Button
              size="small"
              variant="quiet"
              disabled={busy}
              aria-expanded={isOpen}
              onClick={() => setChosen(!isOpen)}
            >
              Private reply
            </Button>
          )}
          {canReply && (
            <Button size="small" variant="quiet" disabled={busy} onClick={() => onAnswer(id)}>
              Reply
            </Button>
          )}
        </div>
      )}
      {canPrivateReply && isOpen && (
        <div className={styles.aside}>
          <TextArea
            label="Private reply"
            autoFocus={chosen === true}
            hint="The network takes one for each comment."
            value={aside.value ?? ''}
            readOnly={busy}
            onChange={event => {
              // Emptied to be written anew, it stays open.
              setChosen(true)
              aside.write(event.target.value)
            }}
          />
          <Button disabled={busy || !aside.value?.trim()} onClick={() => void answerPrivately()}>
            Send privately
          </Button>
        </div>
      )}
      {replies.length > 0 && (
        <div className={styles.replies}>
          {replies.map(reply => (
            <Comment key={reply.id} comment={reply} {...shared} />
          ))}
        </div>
      )}
    </article>
  )
}
