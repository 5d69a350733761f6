import { caseHeading } from '@quorvane/operating-contracts'
import { PanelRight, X } from 'lucide-react'
import type { ReactNode, RefObject } from 'react'
import { Button, IconButton } from '../../components/Button.tsx'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { TopBar } from '../../components/layout/TopBar.tsx'
import { useCxCase } from '../../data/cases.data.ts'
import type { CxCase } from '../../data/cases.model.ts'
import { CasePanelDivider } from './CasePanelDivider.tsx'
import { CaseRail } from './CaseRail.tsx'
import { CaseReply } from './CaseReply.tsx'
import { CaseThread } from './CaseThread.tsx'
import { useCxCaseActions } from './case-actions.data.ts'
import { isPending, replyBlock, statusBlock, unconfirmedOf } from './case-blocks.ts'
import { useRailOpen } from './rail-place.ts'
import { useReplyDraftKey } from './reply-draft.ts'
import { useStatusChange } from './use-status-change.ts'
import styles from './workspace.module.css'

interface Place {
  /** All panes together; the divider measures them. */
  containerRef: RefObject<HTMLElement | null>
  railPercent: number
  onRailResize(percent: number): void
  onClose(): void
}

/** The open case: the conversation with the customer, and the founder's side of it. */
export function CaseWorkspace({ caseId, ...place }: Place & { caseId: string }) {
  const read = useCxCase(caseId)
  if (read.data) return <OpenCase record={read.data} read={read} {...place} />
  return (
    <section aria-label="Case conversation" className={styles.alone}>
      {read.loading ? (
        <LoadingIndicator label="Loading case…" />
      ) : (
        <>
          <p role="alert">{read.error ?? 'Case not found'}</p>
          <Button onClick={place.onClose}>Back to cases</Button>
        </>
      )}
    </section>
  )
}

interface Props extends Place {
  record: CxCase
  read: Pick<ReturnType<typeof useCxCase>, 'error' | 'retry'>
}

function OpenCase({ record, read, containerRef, railPercent, onRailResize, onClose }: Props) {
  const actions = useCxCaseActions(record.id)
  const { capabilities, busy } = actions
  const draftKey = useReplyDraftKey(record.id)
  const [isRailOpen, toggleRail] = useRailOpen()
  const pending = isPending(record)
  const reads = {
    record,
    readError: read.error,
    capabilities,
    loading: actions.loading,
    capabilityError: actions.error,
  }
  const blocked = statusBlock(reads)
  const status = useStatusChange({
    record,
    actions,
    statuses: capabilities?.statuses ?? [],
    blocked: Boolean(blocked) || pending || busy,
  })
  return (
    <div className={styles.workspace}>
      <section aria-label="Case conversation" className={styles.conversation}>
        <CaseBar record={record} isRailOpen={isRailOpen} onRail={toggleRail} onClose={onClose} />
        <CaseThread record={record} notice={status.notice} error={read.error} retry={read.retry} />
        <div className={styles.foot}>
          <CaseReply
            key={draftKey ?? record.id}
            draftKey={draftKey}
            draft={record.draft}
            revision={record.work?.revision ?? 0}
            maxLength={capabilities?.reply.maxLength ?? 5000}
            customer={record.customerRef}
            disabledReason={replyBlock(reads)}
            threadId={record.source?.threadId ?? null}
            pending={pending || busy}
            atWork={busy}
            unconfirmed={unconfirmedOf(record)}
            actionStates={record.actions.map(({ id, draftId, kind, status, lastError }) => ({
              actionId: id,
              draftId: draftId || null,
              kind,
              status,
              lastError,
            }))}
            save={actions.save}
            send={actions.send}
          />
        </div>
      </section>
      {isRailOpen && (
        <>
          <CasePanelDivider containerRef={containerRef} panelPercent={railPercent} onChange={onRailResize} />
          <CaseRail
            record={record}
            actions={actions}
            status={status}
            blocked={blocked}
            busy={pending || busy}
            percent={railPercent}
            onRefresh={() => {
              read.retry()
              actions.retry()
            }}
          />
        </>
      )}
    </div>
  )
}

function CaseBar(props: { record: CxCase; isRailOpen: boolean; onRail(): void; onClose(): void }): ReactNode {
  const { record, isRailOpen, onRail, onClose } = props
  return (
    <TopBar
      title={caseHeading(record.title, record.messages[0]?.content, record.source?.topic)}
      right={
        <>
          <IconButton
            label={isRailOpen ? 'Hide case details' : 'Show case details'}
            aria-expanded={isRailOpen}
            onClick={onRail}
          >
            <PanelRight aria-hidden="true" />
          </IconButton>
          <IconButton label="Close case" data-tooltip="Close case (Esc)" onClick={onClose}>
            <X aria-hidden="true" />
          </IconButton>
        </>
      }
    />
  )
}
