import { Send } from 'lucide-react'
import { Link } from 'react-router'
import { Button } from '../../components/Button.tsx'
import { ComposerTextarea } from '../../components/ComposerTextarea.tsx'
import { Notice } from '../../components/Notice.tsx'
import { Unconfirmed } from '../../components/Unconfirmed.tsx'
import words from '../../components/words.module.css'
import type { CxCaseAction } from '../../data/cases.model.ts'
import { useSettlement } from '../../data/settlement.data.ts'
import { grouped } from '../../lib/counted.ts'
import styles from './reply.module.css'
import { type CaseReplyProps, useCaseReply } from './use-case-reply.ts'

/** The founder's answer to the customer, under the conversation. */
export function CaseReply(props: CaseReplyProps) {
  const { actionStates, maxLength, customer, disabledReason, threadId, pending, atWork, unconfirmed } = props
  const reply = useCaseReply(props)
  const { text, dirty, origin, notice, uncertain, busy, changed, locked, invalid, submit, write, accept } =
    reply
  const state = dirty ? 'Unsaved changes' : origin === 'agent' && text ? 'Agent draft' : 'Draft'
  return (
    <section id="reply" aria-label="Reply to customer" className={styles.reply}>
      <header>
        <h2>Reply to customer</h2>
        <span>{state}</span>
      </header>
      <ComposerTextarea
        aria-label="Reply draft"
        placeholder="Write a reply…"
        value={text}
        maxLength={maxLength}
        disabled={locked}
        onChange={({ target }) => {
          write(target.value)
          // The agent's newer answer may stand there now: whoever goes on typing or deleting replaces all of it.
          if (!target.value) queueMicrotask(() => target.select())
        }}
      />
      {changed && !locked && (
        <Notice
          tone="amb"
          actions={
            <Button size="small" onClick={accept}>
              Reviewed latest conversation
            </Button>
          }
        >
          This case changed while you were editing. Review the latest conversation before continuing.
        </Notice>
      )}
      {unconfirmed && <UnconfirmedAction action={unconfirmed} />}
      {!busy && !atWork && actionStates.some(({ status }) => status === 'Pending') && (
        <p role="status" className={styles.told}>
          Nothing happens before you approve it.{' '}
          <Link to="/decisions" className={words.link}>
            Decide it in Decisions
          </Link>
        </p>
      )}
      {notice && !(unconfirmed && uncertain) && (
        <p role={notice.error ? 'alert' : 'status'} className={notice.error ? styles.error : styles.told}>
          {notice.text}
        </p>
      )}
      {disabledReason && (
        <p className={styles.told}>
          {disabledReason}{' '}
          {threadId && (
            <Link to={`/growth/inbox/${threadId}`} className={words.link}>
              Open the thread
            </Link>
          )}
        </p>
      )}
      {(uncertain ? !notice : pending) && !unconfirmed && !busy && !atWork && (
        <p role="status" className={styles.told}>
          A case action is awaiting confirmation. Check its result before sending another reply.
        </p>
      )}
      <footer>
        {customer && !threadId && <span className={styles.to}>To {customer}</span>}
        <span className={styles.count} data-over={text.length > maxLength || undefined}>
          {grouped(text.length)} / {grouped(maxLength)}
        </span>
        <Button
          disabled={locked || invalid || changed}
          busy={busy === 'save'}
          busyLabel="Saving…"
          onClick={() => submit('save')}
        >
          Save draft
        </Button>
        <Button
          variant="primary"
          disabled={locked || invalid || changed || Boolean(disabledReason)}
          busy={busy === 'send'}
          busyLabel="Sending…"
          onClick={() => submit('send')}
        >
          <Send size={14} aria-hidden="true" />
          Send reply
        </Button>
      </footer>
    </section>
  )
}

const UnconfirmedAction = ({ action: { executionId, kind, lastError } }: { action: CxCaseAction }) => (
  <Unconfirmed {...useSettlement(executionId!)}>
    {kind === 'set_status'
      ? 'Whether the status changed is not known. '
      : 'Whether the reply was sent is not known. '}
    {lastError || 'Look in the support source, then say what you found.'}
  </Unconfirmed>
)
