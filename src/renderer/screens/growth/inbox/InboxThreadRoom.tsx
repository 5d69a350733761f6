import type { InboxThreadView } from '@quorvane/api-server'
import { socialPlatformName } from '@quorvane/operating-contracts'
import { useEffect, useLayoutEffect, useRef } from 'react'
import { useNavigate, useParams, useSearchParams } from 'react-router'
import { Chip } from '../../../components/Chip.tsx'
import { LoadingIndicator } from '../../../components/LoadingIndicator.tsx'
import { Room } from '../../../components/layout/Room.tsx'
import { TopBar } from '../../../components/layout/TopBar.tsx'
import { Failed } from '../../../components/ReadState.tsx'
import { type InboxThreadRef, useInboxActions, useInboxThread } from '../../../data/inbox.data.ts'
import { INBOX_KIND_LABELS, inboxThreadPath, threadInAddress } from './inbox.model.ts'
import styles from './inbox.module.css'
import { Reply } from './Reply.tsx'
import { useReply } from './reply-draft.ts'
import { Said } from './Said.tsx'

const BACK = { to: '/growth?tab=inbox', label: 'Back to the inbox' }

/** One thread: what was said, the answer to it, and what the founder makes of it. */
export function InboxThreadRoom() {
  const { threadId } = useParams()
  const [query] = useSearchParams()
  const thread = threadInAddress(threadId, query)
  if (thread) return <Thread key={JSON.stringify(thread)} thread={thread} />
  return (
    <Room bar={<TopBar back={BACK} title="Inbox" />}>
      <Failed error="Thread unavailable." />
    </Room>
  )
}

function Thread({ thread }: { thread: InboxThreadRef }) {
  const { view, loading, error, retry } = useInboxThread(thread)
  const navigate = useNavigate()
  const id = view?.thread.id
  const isByPlace = !('threadId' in thread)
  useEffect(() => {
    if (isByPlace && id) navigate(inboxThreadPath({ threadId: id }), { replace: true })
  }, [isByPlace, id, navigate])
  if (view && !isByPlace) return <OpenThread view={view} error={error} retry={retry} />
  return (
    <Room bar={<TopBar back={BACK} title="Inbox" />}>
      {loading || view ? (
        <LoadingIndicator label="Loading thread…" />
      ) : (
        <Failed error={error ?? 'Thread unavailable.'} retry={retry} />
      )}
    </Room>
  )
}

interface OpenThreadProps {
  view: InboxThreadView
  error: string | null
  retry(): void
}

function OpenThread({ view, error, retry }: OpenThreadProps) {
  const { id, kind, participant, platform, accountLabel, state } = view.thread
  const actions = useInboxActions(id)
  const reply = useReply(view, actions)
  const field = useRef<HTMLTextAreaElement>(null)
  function answer(target: string | null) {
    reply.answer(target)
    field.current?.focus()
  }
  const stream = useRef<HTMLElement>(null)
  const count = view.messages?.length ?? 0
  // In a conversation one comes for the newest message.
  useLayoutEffect(() => {
    if (count && stream.current) stream.current.scrollTop = stream.current.scrollHeight
  }, [count])
  const fault = error ?? view.fault
  return (
    <Room
      streamLabel="Thread"
      streamRef={stream}
      bar={
        <TopBar back={BACK} title={participant || INBOX_KIND_LABELS[kind]}>
          <span className={styles.account}>
            {socialPlatformName(platform)} · {accountLabel}
          </span>
          <Chip tone={state === 'done' ? 'dim' : 'amb'}>{state === 'done' ? 'Done' : 'Open'}</Chip>
        </TopBar>
      }
      foot={<Reply view={view} actions={actions} reply={{ ...reply, answer }} fieldRef={field} />}
    >
      <div className={styles.thread}>
        {fault && <Failed error={`${fault} This is what was last known.`} retry={retry} />}
        <Said view={view} actions={actions} answered={reply.target} onAnswer={answer} />
      </div>
    </Room>
  )
}
