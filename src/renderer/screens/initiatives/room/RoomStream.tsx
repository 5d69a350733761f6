import { isDiscussion } from '@quorvane/operating-contracts'
import { CircleAlert, Palette } from 'lucide-react'
import { type Ref, useMemo } from 'react'
import { Chip } from '../../../components/Chip.tsx'
import { MarkdownLite } from '../../../components/markdown/Markdown.tsx'
import { WorkingRow } from '../../../conversation/status/Working.tsx'
import { Stream, type StreamHandle } from '../../../conversation/stream/Stream.tsx'
import type { QueueItem } from '../../../data/decision-queue.model.ts'
import { PlanChanges } from '../../decisions/embed.ts'
import { ClosingReviewCard } from '../closing/ClosingReviewCard.tsx'
import { SetupItemCard } from '../closing/SetupItemCard.tsx'
import { designStatus } from '../designs/design-status.ts'
import { InitiativeDesignCard } from '../designs/InitiativeDesignCard.tsx'
import { DiscussionIdeaHandoff } from '../discussions/DiscussionIdeaHandoff.tsx'
import { PlanApprovalCard } from '../plan/PlanApprovalCard.tsx'
import { PlanDrafts } from '../plan/PlanDrafts.tsx'
import { WorkingDocument } from '../plan/WorkingDocument.tsx'
import { InitiativeBuildLine } from './builds/InitiativeBuildLine.tsx'
import { useDesignApproval } from './design-approval.ts'
import { GraphRow, QuietRound } from './GraphRow.tsx'
import { useInRoom } from './in-room.ts'
import styles from './room.module.css'
import { StreamLine } from './StreamLine.tsx'
import { type StreamEntry, streamEntries } from './stream-entries.ts'

const keyOf = ({ key }: StreamEntry) => key
const isWrittenIn = ({ kind }: StreamEntry) => kind === 'handoff'

/** A guess that spares the list most corrections: about 100 letters make a line of text. */
function estimate(entry: StreamEntry): number {
  switch (entry.kind) {
    case 'fold':
      return 32
    case 'row':
      return entry.row.kind === 'MSG' ? 56 + Math.ceil(entry.row.title.length / 100) * 20 : 62
    case 'drafts':
    case 'review':
      return 260
    default:
      return 56
  }
}

/** The conversation, and in it everything that the initiative brought. */
export function RoomStream({
  target,
  visit,
  ref,
}: {
  target: string | null
  visit: string
  ref: Ref<StreamHandle>
}) {
  const { mission, queue } = useInRoom()
  const mine = queue.all.filter(item => item.missionId === mission.id)
  const planWaits = mine.some(({ action }) => action.type === 'approve_initiative_plan')
  const entries = useMemo(() => streamEntries(mission, planWaits), [mission, planWaits])
  return (
    <Stream
      ref={ref}
      place={`initiative ${mission.id}`}
      rows={entries}
      keyOf={keyOf}
      estimate={estimate}
      keeps={isWrittenIn}
      Row={Entry}
      target={target}
      visit={visit}
      after={<AfterLast waiting={mine} />}
    />
  )
}

function AfterLast({ waiting }: { waiting: QueueItem[] }) {
  const { mission, queue, readPlan } = useInRoom()
  return (
    <>
      {queue.error && (
        <p role="alert" className={styles.error}>
          {queue.error}
        </p>
      )}
      {waiting.map(
        ({ id, action }) =>
          action.type === 'approve_initiative_plan' && (
            <PlanApprovalCard
              key={id}
              actionId={id}
              decided={queue.decided.get(id)}
              deciding={queue.deciding}
              onRevise={queue.revise}
              onReject={queue.reject}
              missionId={mission.id}
              proposal={action.payload}
              onAccept={queue.approve}
              onRead={readPlan}
            />
          ),
      )}
      <PlanChanges items={waiting} queue={queue} />
      <DecidedBeside waiting={waiting} />
      {mission.runStatus === 'Running' && <WorkingRow />}
      {mission.runStatus === 'Stopped' && !mission.closed && (
        <p className={styles.note}>The agent was stopped. Write to go on.</p>
      )}
      {mission.graph.length === 0 && <p className={styles.note}>Start the conversation below.</p>}
    </>
  )
}

const HAS_CARD_HERE = ['approve_initiative_plan', 'change_initiative_plan']

/** Agents say here that something waits, so from here one gets to it. */
function DecidedBeside({ waiting }: { waiting: QueueItem[] }) {
  const { mission, queue, openAttention } = useInRoom()
  // In a discussion they stand above the composer.
  const prompts = isDiscussion(mission.surface) ? [] : mission.pendingPrompts
  const decisions = waiting.filter(item => queue.pending.includes(item) && !HAS_CARD_HERE.includes(item.type))
  const line = (id: string, kind: string, title: string, chip: string) => (
    <StreamLine
      key={id}
      icon={<CircleAlert />}
      kind={kind}
      title={title}
      chip={<Chip tone="amb">{chip}</Chip>}
      onOpen={openAttention}
    />
  )
  return (
    <>
      {prompts.map(({ id, kind, summary }) =>
        line(id, kind === 'question' ? 'Question' : 'Permission', summary, 'Waiting for you'),
      )}
      {decisions.map(({ id, title }) => line(id, 'Decision', title, 'Awaiting your approval'))}
    </>
  )
}

function Entry({ row: entry }: { row: StreamEntry }) {
  const { mission, closeout, openBuild, readPlan } = useInRoom()
  switch (entry.kind) {
    case 'row':
      return <GraphRow row={entry.row} />
    case 'fold':
      return <QuietRound round={entry.rows} />
    case 'drafts':
      return <PlanDrafts artifactIds={entry.artifactIds} onRead={readPlan} />
    case 'document':
      return <WorkingDocument artifactId={entry.artifactId} onRead={readPlan} />
    case 'design':
      return <DesignLine entry={entry} />
    case 'build':
      return <InitiativeBuildLine build={entry.build} onOpen={openBuild} />
    case 'setup':
      return <SetupItemCard item={entry.item} />
    case 'review':
      return (
        mission.closingReview && (
          <>
            <ClosingReviewCard
              review={mission.closingReview}
              setup={mission.setup}
              busy={closeout.busy}
              onRelease={() => void closeout.release(mission.id).catch(() => {})}
            />
            {closeout.error && (
              <p role="alert" className={styles.error}>
                {closeout.error}
              </p>
            )}
          </>
        )
      )
    case 'handoff':
      return (
        <DiscussionIdeaHandoff
          discussionId={mission.id}
          messageId={entry.messageId}
          content={entry.content}
          savedBriefId={mission.briefs.find(({ messageId }) => messageId === entry.messageId)?.id}
        />
      )
    default:
      return entry satisfies never
  }
}

function DesignLine({
  entry: { job, superseded, newestResult },
}: {
  entry: StreamEntry & { kind: 'design' }
}) {
  const { viewDesign } = useInRoom()
  const approval = useDesignApproval(job)
  const status = designStatus(job, superseded)
  return (
    <StreamLine
      // Opens with its result, though it stood here closed while the designer was at work.
      key={String(job.artifactId)}
      icon={<Palette />}
      kind="Design"
      title={job.title}
      chip={<Chip tone={status.tone}>{status.label}</Chip>}
      defaultOpen={!superseded && (job.status === 'review' || newestResult)}
    >
      {job.artifactId && (
        <>
          {job.summary && <MarkdownLite md={job.summary} />}
          <InitiativeDesignCard job={job} {...approval} onView={focus => viewDesign(job.jobId, focus)} />
        </>
      )}
    </StreamLine>
  )
}
