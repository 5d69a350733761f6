import type { SalesActivity, SalesEmailCapability, SalesLead } from '@quorvane/api-server'
import { socialPlatformName } from '@quorvane/operating-contracts'
import { Plus } from 'lucide-react'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { useLocation } from 'react-router'
import { Button } from '../../components/Button.tsx'
import { TextArea, TextField } from '../../components/fields/TextField.tsx'
import { Empty } from '../../components/ReadState.tsx'
import { Section } from '../../components/Section.tsx'
import { Tabs } from '../../components/Tabs.tsx'
import { ownDrafts, useOwnDraft } from '../../data/drafts/own-drafts.ts'
import { sendBlocked } from '../../data/sales.model.ts'
import { formatDateTime } from '../../lib/dates.ts'
import { LongText } from './LeadFields.tsx'
import { MaybeSent } from './MaybeSent.tsx'
import styles from './Sales.module.css'
import { SendDraft } from './SendDraft.tsx'
import type { SalesEditor } from './sales-editor.ts'
import { lastSent } from './sales-view.ts'

const activity = (kind: SalesActivity['kind'], text: string): SalesActivity => ({
  id: crypto.randomUUID(),
  kind,
  text,
  at: new Date().toISOString(),
})

interface LeadPart {
  editor: SalesEditor<SalesLead>
}

interface LeadDraftProps extends LeadPart {
  mailbox: SalesEmailCapability | undefined
  /** What a letter without a subject is about. */
  threadSubject: string | undefined
  sending: boolean
  onSend(draft: SalesActivity): void
  /** The other ways to reach the lead. */
  channels: ReactNode
}

/** The message that waits to go out. */
export function LeadDraft(props: LeadDraftProps) {
  const { editor, mailbox, threadSubject, sending, onSend, channels } = props
  const { document, change } = editor
  const { activities, email, status } = document
  const message = useRef<HTMLFieldSetElement>(null)
  const { hash } = useLocation()
  const draft = activities.find(({ kind }) => kind === 'draft')
  // Who came here to write does so at once. The lead has a draft, and edits to save, from the first word on.
  const [isBegun, setIsBegun] = useState(hash === '#draft')
  if (isBegun && draft) setIsBegun(false)
  // Once: a message that is sent later moves nobody here.
  useEffect(() => {
    if (hash !== '#draft') return
    message.current?.scrollIntoView({ block: 'center' })
    const fields = message.current
    const next = fields?.querySelector('textarea') ?? fields?.querySelector('input')
    next?.focus({ preventScroll: true })
  }, [hash])
  if (!draft && (!isBegun || status === 'lost'))
    return (
      <Section label="Draft" right={<span className={styles.dim}>{lastSent(document)}</span>}>
        <Empty
          action={
            status !== 'lost' && (
              <Button
                addsFields
                onClick={() =>
                  change({ activities: [...activities, { ...activity('draft', ''), subject: '' }] })
                }
              >
                Write draft
              </Button>
            )
          }
        >
          No draft
        </Empty>
        {channels}
      </Section>
    )
  const blocked = editor.isNew
    ? 'Create the lead to send.'
    : editor.isDirty
      ? 'Save your edits to send.'
      : (sendBlocked(document, mailbox) ?? (draft ? null : 'Write the message first.'))
  const between = email && (mailbox?.sender ? `From ${mailbox.sender} to ${email}` : `To ${email}`)
  const write = (words: Partial<SalesActivity>) =>
    change({
      activities: draft
        ? activities.map(one => (one === draft ? { ...draft, ...words } : one))
        : [...activities, { ...activity('draft', ''), subject: '', ...words }],
    })
  return (
    <Section label="Draft" right={<span className={styles.dim}>{between}</span>}>
      <div className={styles.draft}>
        {/* What is going out stays as it stands. */}
        <fieldset ref={message} disabled={sending} className={styles.message}>
          <TextField
            label="Subject"
            placeholder={threadSubject}
            value={draft?.subject ?? ''}
            maxLength={300}
            onChange={event => write({ subject: event.target.value })}
          />
          <LongText
            label="Message"
            placeholder={editor.isNew ? undefined : 'Write it here, or ask the sales agent for a draft…'}
            value={draft?.text ?? ''}
            onChange={text => write({ text })}
          />
        </fieldset>
        {!sending && draft && <MaybeSent draft={draft} />}
        <div className={styles.send}>
          <SendDraft
            mailbox={mailbox}
            blocked={blocked}
            sending={sending}
            onSend={() => draft && onSend(draft)}
          />
        </div>
      </div>
      {channels}
    </Section>
  )
}

interface LeadActivityProps extends LeadPart {
  syncing: boolean
  /** Null for a lead that isn't saved yet. */
  onSync: (() => void) | null
  canSync: boolean
}

/** Only messages have a subject, and those on a social network mostly none. */
function aboutOf({ kind, subject, platform }: SalesActivity): string | undefined {
  if (kind !== 'sent' && kind !== 'reply') return subject
  return subject || (typeof platform === 'string' ? socialPlatformName(platform) : 'No subject')
}

/** Somebody else may have answered, or the lead from another address. */
const writerOf = ({ from }: SalesActivity, { email }: SalesLead) =>
  typeof from === 'string' && from.toLowerCase() !== email.toLowerCase() && from

const KINDS = [
  { value: 'note', label: 'Note' },
  { value: 'meeting', label: 'Meeting notes' },
] as const

const LABELS: Partial<Record<SalesActivity['kind'], string>> = {
  note: 'Note',
  meeting: 'Meeting notes',
  sent: 'Sent',
  reply: 'Reply',
}

type Entry = { kind: (typeof KINDS)[number]['value']; text: string }
/** What is being written about a lead; a new one has no id yet. */
export const entries = ownDrafts<Entry>('qv:lead-activity')
export const NEW_LEAD = 'new'
const BLANK: Entry = { kind: 'note', text: '' }

/** What happened, the newest first, and the way to add to it. */
export function LeadActivity({ editor, syncing, onSync, canSync }: LeadActivityProps) {
  const { document, change } = editor
  const entry = useOwnDraft(entries, editor.isNew ? NEW_LEAD : editor.record!.id)
  const { kind, text } = entry.value ?? BLANK
  const happened = document.activities
    .filter(one => one.kind !== 'draft')
    .sort((one, other) => (one.at === other.at ? 0 : one.at < other.at ? 1 : -1))
  return (
    <Section
      label="Activity"
      right={
        onSync && (
          <Button
            size="small"
            variant="quiet"
            disabled={editor.isDirty || !canSync}
            data-tooltip={
              canSync
                ? editor.isDirty
                  ? 'Save your edits first'
                  : undefined
                : 'Connect Gmail in Settings → Integrations to sync replies'
            }
            busy={syncing}
            busyLabel="Syncing…"
            onClick={onSync}
          >
            Sync replies
          </Button>
        )
      }
    >
      <div className={styles.addActivity}>
        <TextArea
          label="Activity text"
          placeholder={
            kind === 'meeting'
              ? 'Paste meeting notes or a transcript…'
              : 'Add what happened and what it changes…'
          }
          value={text}
          onChange={event => entry.write({ kind, text: event.target.value })}
        />
        <div>
          <Tabs
            look="switch"
            label="Activity type"
            tabs={KINDS}
            value={kind}
            onChange={kind => entry.write({ kind, text })}
          />
          <Button
            disabled={!text.trim()}
            onClick={() => {
              change({ activities: [...document.activities, activity(kind, text.trim())] })
              entry.write({ kind, text: '' })
            }}
          >
            <Plus aria-hidden="true" />
            Add to lead
          </Button>
        </div>
      </div>
      {happened.length === 0 && <Empty>No activity yet.</Empty>}
      <ol className={styles.timeline}>
        {happened.map(one => (
          <li key={one.id}>
            <p className={styles.happened}>
              <span>
                {one.kind === 'stage'
                  ? one.text
                  : [LABELS[one.kind], aboutOf(one), writerOf(one, document)].filter(Boolean).join(' · ')}
              </span>
              <time dateTime={one.at}>{formatDateTime(one.at)}</time>
            </p>
            {one.kind !== 'stage' && <p className={styles.words}>{one.text}</p>}
          </li>
        ))}
      </ol>
    </Section>
  )
}
