import { memo, type RefObject, useEffect, useRef, useState } from 'react'
import { useLocation, useSearchParams } from 'react-router'
import { useDismiss } from '../../../components/dismiss.ts'
import { Room } from '../../../components/layout/Room.tsx'
import type { StreamHandle } from '../../../conversation/stream/Stream.tsx'
import type { QueueItem } from '../../../data/decision-queue.model.ts'
import { useDecisionQueue } from '../../../data/decisions.data.ts'
import type { MissionDetail } from '../../../data/initiative-room.model.ts'
import { useMissionActions } from '../../../data/initiatives.data.ts'
import { useInitiativeCloseout } from '../closing/closeout.data.ts'
import type { Approval } from '../designs/DesignScreens.tsx'
import { DesignViewer } from '../designs/DesignViewer.tsx'
import { PlanReader } from '../plan/PlanReader.tsx'
import { BuildDrawer } from './builds/BuildDrawer.tsx'
import { Confirmation, type Confirmed } from './Confirmation.tsx'
import { useDesignApproval } from './design-approval.ts'
import { latestDesignJobs } from './design-jobs.ts'
import { attentionCount, type Panel, panelsOf, reviewTarget } from './drawer/panels.ts'
import { DRAWER_WIDTH, RoomDrawer } from './drawer/RoomDrawer.tsx'
import { useVerdict } from './drawer/verdict.ts'
import { type InRoom, InRoomProvider } from './in-room.ts'
import { type Overlay, useOverlay } from './overlays.ts'
import { RoomBar } from './RoomBar.tsx'
import { RoomFoot } from './RoomFoot.tsx'
import { RoomStream } from './RoomStream.tsx'
import styles from './room.module.css'

export const InitiativeRoom = memo(function InitiativeRoom({
  mission,
  streamRef,
}: {
  mission: MissionDetail
  streamRef: RefObject<StreamHandle | null>
}) {
  const queue = useDecisionQueue(`initiative ${mission.id}`)
  const actions = useMissionActions()
  const closeout = useInitiativeCloseout()
  const verdict = useVerdict(mission.id, actions)
  const { overlay, setOverlay, openers } = useOverlay<Panel>()
  const [lastPanel, setLastPanel] = useState<Panel | null>(null)
  const [confirming, setConfirming] = useState<Confirmed | null>(null)
  const input = useRef<HTMLTextAreaElement>(null)
  const bar = useRef<HTMLDivElement>(null)

  const review = useSearchParams()[0].get('review')
  // Whoever follows the same link again means it again.
  const visit = useLocation().key
  const handled = useRef<string | null>(null)
  const { begin } = verdict
  useEffect(() => {
    if (!review || handled.current === visit) return
    const target = reviewTarget(review, mission)
    if (!target) return
    handled.current = visit
    if ('buildId' in target) return openers.openBuild(target.buildId)
    if (target.verdict) begin()
    setOverlay({ kind: 'panel', panel: target.panel })
  })

  const panels = panelsOf(mission)
  // What the founder put off still waits.
  const waiting = queue.all.filter(({ id, missionId }) => missionId === mission.id && !queue.decided.has(id))
  const count = attentionCount(mission, waiting.length)
  const panel = overlay?.kind === 'panel' ? overlay.panel : null
  const shownPanel = panel && (panel === 'Needs attention' || panels.includes(panel)) ? panel : null
  const attentionOpen = shownPanel === 'Needs attention'
  const close = () => setOverlay(null)
  const openPanel = (next: Panel) => setOverlay({ kind: 'panel', panel: next })
  // Only after the press: on wide windows the room moves as the drawer goes, and what was pressed with it.
  useDismiss(shownPanel !== null, [bar], () =>
    window.addEventListener(
      'mouseup',
      // What the press itself opened stays.
      () => setTimeout(() => setOverlay(now => (now === overlay ? null : now))),
      { once: true },
    ),
  )

  const openAttention = () => openPanel('Needs attention')
  const toComposer = () => {
    close()
    // The viewer gives the focus back as it goes; this comes after.
    setTimeout(() => input.current?.focus())
  }
  const room: InRoom = { mission, queue, actions, closeout, openAttention, toComposer, ...openers }
  return (
    <InRoomProvider value={room}>
      <Room
        bar={
          <div ref={bar} className={styles.bar}>
            <RoomBar
              count={count}
              attentionOpen={attentionOpen}
              detailsOpen={shownPanel !== null}
              onAttention={() => (attentionOpen ? close() : openAttention())}
              onDetails={() =>
                shownPanel
                  ? close()
                  : openPanel(lastPanel && panels.includes(lastPanel) ? lastPanel : panels[0]!)
              }
              onResolve={() => {
                verdict.begin()
                openPanel('Summary')
              }}
              onConfirm={setConfirming}
            />
          </div>
        }
        stream={
          <RoomStream
            ref={streamRef}
            target={review?.startsWith('build-') ? review.replace('-', ' ') : null}
            visit={visit}
          />
        }
        foot={<RoomFoot inputRef={input} leads={!review} />}
        beside={shownPanel ? DRAWER_WIDTH : 0}
        drawer={
          shownPanel ? (
            <RoomDrawer
              panel={shownPanel}
              panels={count > 0 || attentionOpen ? ['Needs attention', ...panels] : panels}
              decisions={waiting}
              count={count}
              verdict={verdict}
              review={review}
              onPanel={next => {
                if (next !== 'Needs attention') setLastPanel(next)
                openPanel(next)
              }}
              onArchive={() => setConfirming('archive')}
              onClose={close}
            />
          ) : (
            <OverRoom
              overlay={overlay}
              mission={mission}
              waiting={queue.all}
              onClose={close}
              onRequestChanges={toComposer}
            />
          )
        }
      />
      {confirming && <Confirmation what={confirming} onClose={() => setConfirming(null)} />}
    </InRoomProvider>
  )
})

function OverRoom({
  overlay,
  mission,
  waiting,
  onClose,
  onRequestChanges,
}: {
  overlay: Overlay<Panel> | null
  mission: MissionDetail
  waiting: readonly QueueItem[]
  onClose(): void
  onRequestChanges(): void
}) {
  switch (overlay?.kind) {
    case 'build':
      return <BuildDrawer key={overlay.buildId} buildId={overlay.buildId} onClose={onClose} />
    case 'plan':
      return <PlanReader reading={overlay.reading} waiting={waiting} onClose={onClose} />
    case 'design': {
      const job = mission.designJobs.find(({ jobId }) => jobId === overlay.jobId)
      return (
        job && (
          <Viewer
            key={job.jobId}
            job={job}
            focus={overlay.focus}
            superseded={!latestDesignJobs(mission.designJobs).includes(job)}
            onClose={onClose}
            onRequestChanges={onRequestChanges}
          />
        )
      )
    }
    default:
      return null
  }
}

type ViewerProps = Parameters<typeof DesignViewer>[0]

const Viewer = (props: Omit<ViewerProps, keyof Approval>) => (
  <DesignViewer {...props} {...useDesignApproval(props.job)} />
)
