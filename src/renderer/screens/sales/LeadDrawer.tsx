import type { SalesEmailCapability, SalesLead, SalesMove } from '@quorvane/api-server'
import { ChevronDown, ChevronUp } from 'lucide-react'
import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { Button, IconButton, LinkButton } from '../../components/Button.tsx'
import { Chip } from '../../components/Chip.tsx'
import { Fact, Facts } from '../../components/Facts.tsx'
import { showFromTop, showWhole } from '../../components/in-sight.ts'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { Drawer } from '../../components/layout/Drawer.tsx'
import { Failed } from '../../components/ReadState.tsx'
import { Section } from '../../components/Section.tsx'
import { SeenText } from '../../components/SeenText.tsx'
import { StudioSelect } from '../../components/StudioSelect.tsx'
import { useFailureAt } from '../../data/drafts/late-failure.ts'
import { useSalesActions, useSalesRecord } from '../../data/sales.data.ts'
import { type AudienceRecord, audienceName, isWon, reasonName, sendBlocked } from '../../data/sales.model.ts'
import { useKeys } from '../../lib/keys.ts'
import { DECIDES } from '../../lib/moved-buttons.ts'
import { useScope } from '../../lib/scope.ts'
import { Evidence, OutsideLink } from './Evidence.tsx'
import { MaybeSent } from './MaybeSent.tsx'
import styles from './Sales.module.css'
import { DueChip, FitBadge, StageChip } from './SalesMarks.tsx'
import { SendDraft } from './SendDraft.tsx'
import {
  canMarkNoResponse,
  type Lead,
  lastSent,
  latestReply,
  type Pipeline,
  unansweredWords,
} from './sales-view.ts'

interface LeadDrawerProps {
  lead: Lead
  pipeline: Pipeline
  audiences: readonly AudienceRecord[]
  today: string
  /** Its place in the list that it was opened from. */
  position: { index: number; total: number } | null
  onStep(by: 1 | -1): void
  /** The lead is settled for now. */
  onAdvance(news?: string): void
  onClose(): void
}

/** Written by agents too: whatever follows the address must not become a copy to somebody else. */
const mailTo = (address: string) => `mailto:${encodeURIComponent(address).replace('%40', '@')}`

/** Why a lead fits, how to reach it, and the one decision that it waits for. */
export function LeadDrawer(props: LeadDrawerProps) {
  const { lead, pipeline, audiences, today, position, onStep, onClose } = props
  const { data, loading, retry } = useSalesRecord(lead.id)
  const document = data ? (data.record.document as SalesLead) : null
  const isFirst = !position || position.index === 0
  const isLast = !position || position.index === position.total - 1
  useKeys({
    j: () => !isLast && onStep(1),
    k: () => !isFirst && onStep(-1),
  })
  const won = isWon(lead, pipeline)
  const isOpen = lead.status !== 'lost' && !won
  const page = `/sales/${encodeURIComponent(lead.id)}`
  const draft = document?.activities.find(({ kind }) => kind === 'draft')
  const email = document?.email ?? lead.email
  const why = document?.notes || lead.note
  const reply = (document && unansweredWords(document)) || latestReply(lead)
  const canWrite = document && !draft && (won ? lead.unansweredReply : isOpen && lead.stageId !== 'found')
  const facts: [string, ReactNode][] = [
    ['Company', document?.company ?? lead.company],
    ['Contact', document?.contactName ?? lead.contactName],
    ['Role', document?.role],
    ['Email', email && <a href={mailTo(email)}>{email}</a>],
    ['Website', document?.website && <OutsideLink to={document.website} />],
    [
      'Found on',
      lead.source.url ? (
        <OutsideLink to={lead.source.url}>{lead.source.label}</OutsideLink>
      ) : (
        lead.source.label
      ),
    ],
    ['Audience', lead.audienceId && audienceName(audiences, lead.audienceId)],
    ['Next step', document?.nextStep],
  ]
  return (
    <Drawer
      label={lead.title}
      width={560}
      closeLabel="Close"
      closesOutside
      onClose={onClose}
      right={
        <>
          {position && (
            <span className={styles.counter}>
              {position.index + 1} of {position.total}
            </span>
          )}
          <IconButton
            label="Previous lead"
            data-steps
            data-tooltip="Previous lead (K)"
            disabled={isFirst}
            onClick={() => onStep(-1)}
          >
            <ChevronUp aria-hidden="true" />
          </IconButton>
          <IconButton
            label="Next lead"
            data-steps
            data-tooltip="Next lead (J)"
            disabled={isLast}
            onClick={() => onStep(1)}
          >
            <ChevronDown aria-hidden="true" />
          </IconButton>
          <Link to={page} className={styles.link}>
            Open full page
          </Link>
        </>
      }
    >
      <div className={styles.drawer}>
        <p className={styles.chips}>
          <FitBadge fit={lead.fit} />
          <StageChip lead={lead} pipeline={pipeline} />
          {lead.status === 'lost' ? (
            <Chip tone="crit">Lost · {reasonName(pipeline, lead.lostReasonId)}</Chip>
          ) : (
            !['found', 'qualified'].includes(lead.stageId) && (
              <DueChip lead={lead} pipeline={pipeline} today={today} />
            )
          )}
          {isOpen && !lead.email && <Chip tone="crit">No email</Chip>}
        </p>
        {canWrite && (
          <div className={styles.write}>
            <span className={styles.dim}>{lastSent(document) ?? 'No draft yet'}</span>
            <LinkButton
              variant={canMarkNoResponse(lead, pipeline, today) ? 'secondary' : 'primary'}
              to={`${page}#draft`}
            >
              Write a message
            </LinkButton>
          </div>
        )}
        {why && (
          <Section label="Why it fits">
            <p className={styles.words}>{why}</p>
          </Section>
        )}
        {/* What can be sent here is read first, and before it what it has to answer, also what they add meanwhile. */}
        {reply && (
          <div
            key={reply}
            ref={document && lead.unansweredReply ? (draft ? showFromTop : showWhole) : null}
            className={styles.letter}
          >
            <Section label="Latest reply">
              <p className={styles.words}>{reply}</p>
            </Section>
          </div>
        )}
        <Section label="Reach">
          <Facts>
            {facts.map(
              ([label, value]) =>
                value && (
                  <Fact key={label} label={label}>
                    {value}
                  </Fact>
                ),
            )}
          </Facts>
        </Section>
        {draft && (
          <div
            ref={lead.stageId === 'found' || lead.unansweredReply ? null : showWhole}
            className={styles.letter}
          >
            <Section
              label="Draft"
              right={
                <>
                  <span className={styles.dim}>
                    {lead.stageId === 'found' ? 'Qualify the lead to send it' : email && `To ${email}`}
                  </span>
                  <Link to={`${page}#draft`} className={styles.link}>
                    Edit
                  </Link>
                </>
              }
            >
              <p className={styles.subject}>
                <SeenText prose text={draft.subject || 'No subject'} />
              </p>
              <p className={styles.words}>
                <SeenText prose text={draft.text} />
              </p>
              <MaybeSent draft={draft} />
            </Section>
          </div>
        )}
        <Evidence label="Evidence" evidence={document?.evidence ?? []} />
        {loading && <LoadingIndicator compact label="Loading lead…" />}
        {!loading && !data && <Failed error="The full record could not be loaded." retry={retry} />}
        <Decision
          {...props}
          revision={Math.max(lead.revision, document?.revision ?? 0)}
          draft={document && draft ? { activityId: draft.id, expectedRevision: document.revision } : null}
          mailbox={data?.emailCapability}
        />
      </div>
    </Drawer>
  )
}

interface DecisionProps extends LeadDrawerProps {
  revision: number
  /** As it stands above: the list may know of a newer one, which nobody has read here. */
  draft: { activityId: string; expectedRevision: number } | null
  mailbox: SalesEmailCapability | undefined
}

/** What the lead waits for; taking it leads on to the next one. */
function Decision({ lead, pipeline, today, revision, draft, mailbox, onAdvance }: DecisionProps) {
  const { move, sendDraftEmail, moving, sendingEmail, error: failure } = useSalesActions()
  const error = useFailureAt([lead.status, lead.stageId, draft?.activityId].join(), failure)
  const isHere = useScope()
  /** Leads on only from where it was decided. */
  const advanceAfter = (settling: Promise<unknown>, news?: string) => {
    const stillHere = isHere()
    void settling.then(
      () => stillHere() && onAdvance(news),
      () => {},
    )
  }
  const known = { recordId: lead.id, expectedRevision: revision }
  // The reason for a refusal stands above the buttons.
  const settle = (event: SalesMove) => {
    const moved = move({ ...known, event })
    if (event.type === 'reopen') moved.catch(() => {})
    else advanceAfter(moved)
  }
  const isLost = lead.status === 'lost'
  const isFound = lead.stageId === 'found'
  const isOpen = !isLost && !isWon(lead, pipeline)
  const button = (label: string, type: 'qualify' | 'reopen' | 'no_response') => (
    <Button variant="primary" disabled={moving} onClick={() => settle({ type })}>
      {label}
    </Button>
  )
  const primary = () => {
    if (isLost) return button('Reopen', 'reopen')
    if (isFound) return button('Qualify', 'qualify')
    if (canMarkNoResponse(lead, pipeline, today)) return button('Mark no response', 'no_response')
    return (
      draft && (
        <SendDraft
          variant="primary"
          mailbox={mailbox}
          blocked={sendBlocked(lead, mailbox)}
          sending={sendingEmail}
          onSend={() =>
            advanceAfter(sendDraftEmail({ recordId: lead.id, ...draft }), `Sent to ${lead.email}`)
          }
        />
      )
    )
  }
  if (!isOpen && !isLost && !draft) return error && <Failed error={error} />
  return (
    <footer {...DECIDES} className={styles.decision}>
      {error && <Failed error={error} />}
      {isOpen && isFound && (
        <Button disabled={moving} onClick={() => settle({ type: 'disqualify' })}>
          Disqualify
        </Button>
      )}
      {isOpen && !isFound && (
        <StudioSelect
          ariaLabel="Mark lost"
          placeholder="Mark lost"
          value=""
          disabled={moving}
          options={pipeline.lostReasons.map(({ id, name }) => ({ value: id, label: name }))}
          onChange={lostReasonId => settle({ type: 'lost', lostReasonId })}
        />
      )}
      {primary()}
    </footer>
  )
}
