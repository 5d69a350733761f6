import type { InboxThreadView } from '@quorvane/api-server'
import { type FocusEvent, type ReactNode, type Ref, useRef } from 'react'
import { Button, LinkButton } from '../../../components/Button.tsx'
import { ComposerTextarea } from '../../../components/ComposerTextarea.tsx'
import { Notice } from '../../../components/Notice.tsx'
import { Failed } from '../../../components/ReadState.tsx'
import { Unconfirmed } from '../../../components/Unconfirmed.tsx'
import type { InboxActions } from '../../../data/inbox.data.ts'
import { useSettlement } from '../../../data/settlement.data.ts'
import { CONNECT } from '../connect.ts'
import { authorOf, findComment } from './inbox.model.ts'
import styles from './inbox.module.css'
import type { ReplyDraft } from './reply-draft.ts'
import { ThreadActions } from './ThreadActions.tsx'

interface ReplyProps {
  view: InboxThreadView
  actions: InboxActions
  reply: ReplyDraft
  fieldRef: Ref<HTMLTextAreaElement>
}

/** The founder's side of a thread. */
export function Reply({ view, actions, reply, fieldRef }: ReplyProps) {
  const { thread, comments, limit, connected, unconfirmed, mention } = view
  const { sending, suggested, why } = thread
  const acts = useRef<HTMLDivElement>(null)
  const target = reply.target && comments ? findComment(comments, reply.target) : undefined
  /** A press there decides what becomes of the words. */
  const leave = ({ relatedTarget }: FocusEvent) => {
    if (!acts.current?.contains(relatedTarget)) void reply.save()
  }
  return (
    <section aria-label="Reply" className={styles.reply}>
      {actions.error && <Failed error={actions.error} />}
      {unconfirmed.map(({ executionId, to, text }) => (
        <MaybeSent key={executionId} executionId={executionId}>
          The network did not confirm your private reply to {to}: “{text}” Look into your messages there.
        </MaybeSent>
      ))}
      {sending && <Notice tone="amb">{sendingLine(sending)}</Notice>}
      {!connected && !limit && (
        <Notice
          actions={
            <LinkButton size="small" to={CONNECT}>
              Connect an account
            </LinkButton>
          }
        >
          Connect your accounts to send an answer. You can already write it.
        </Notice>
      )}
      {(suggested || why) && (
        <p className={styles.hint}>
          {suggested && <b>Suggested: make a {suggested}. </b>}
          {why}
        </p>
      )}
      {limit && (
        <p className={styles.hint}>
          {limit}{' '}
          {mention?.url && (
            <a href={mention.url} target="_blank" rel="noopener noreferrer">
              Open the post
            </a>
          )}
        </p>
      )}
      {/* What was written in time is still there to take along. */}
      {(!limit || reply.text) && (
        <div className={styles.field}>
          {reply.takeNewer && (
            <p className={styles.hint}>
              A new draft arrived.{' '}
              <Button size="small" variant="quiet" onClick={reply.takeNewer}>
                Use the new draft
              </Button>
            </p>
          )}
          {reply.target && (
            <p className={styles.hint}>
              Replying to {target ? authorOf(target) : 'a comment'}{' '}
              {!sending && !limit && (
                <Button size="small" variant="quiet" onClick={() => reply.answer(null)}>
                  Reply to the post
                </Button>
              )}
            </p>
          )}
          <ComposerTextarea
            ref={fieldRef}
            aria-label="Reply"
            placeholder={comments && !reply.target ? 'Answer under the post…' : 'Write an answer…'}
            value={reply.text}
            readOnly={!!limit || !!sending || actions.busy}
            maxLength={10_000}
            onChange={event => reply.write(event.target.value)}
            onBlur={leave}
          />
        </div>
      )}
      <div ref={acts} className={styles.acts}>
        <ThreadActions thread={thread} actions={actions} target={reply.target} />
        {sending && !sending.isUnderWay && (
          <Button disabled={actions.busy} onClick={actions.discard}>
            Discard
          </Button>
        )}
        {!limit && (!sending || sending.canRepeat) && (
          <Button
            variant="primary"
            className={styles.send}
            disabled={actions.busy || !connected || !reply.text.trim()}
            onClick={() => void reply.send()}
          >
            {sending ? 'Send again' : 'Send'}
          </Button>
        )}
      </div>
    </section>
  )
}

function sendingLine({ isUnderWay, canRepeat }: NonNullable<InboxThreadView['thread']['sending']>) {
  if (isUnderWay) return 'This reply is on its way.'
  return canRepeat
    ? 'The network did not confirm this reply. Sending again repeats the same reply, never a second one.'
    : 'The network did not confirm this reply. Look there: it may already stand there. Discard it here before writing another.'
}

const MaybeSent = ({ executionId, children }: { executionId: string; children: ReactNode }) => (
  <Unconfirmed {...useSettlement(executionId)}>{children}</Unconfirmed>
)
