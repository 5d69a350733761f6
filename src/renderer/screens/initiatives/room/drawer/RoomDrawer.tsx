import { isDiscussion } from '@quorvane/operating-contracts'
import {
  Activity,
  CircleAlert,
  Eye,
  FileText,
  Folder,
  GitPullRequest,
  Hammer,
  ListChecks,
  type LucideIcon,
  Target,
} from 'lucide-react'
import { useEffect, useRef } from 'react'
import { useArrowGroup } from '../../../../components/arrow-group.ts'
import { Drawer } from '../../../../components/layout/Drawer.tsx'
import { ConversationGoalsPanel } from '../../../../conversation/goals/ConversationGoalsPanel.tsx'
import { useConversationGoals } from '../../../../conversation/goals/conversation-goals.ts'
import type { QueueItem } from '../../../../data/decision-queue.model.ts'
import { InitiativeObservations } from '../../closing/InitiativeObservations.tsx'
import { InitiativeWork } from '../../closing/InitiativeWork.tsx'
import { WorkspaceSetupPanel } from '../../closing/WorkspaceSetupPanel.tsx'
import { DiscussionNotes } from '../../discussions/DiscussionNotes.tsx'
import { useInRoom } from '../in-room.ts'
import { ArtifactsPanel } from './ArtifactsPanel.tsx'
import { AttentionPanel } from './AttentionPanel.tsx'
import { BuildsPanel } from './BuildsPanel.tsx'
import { DecisionsPanel } from './DecisionsPanel.tsx'
import styles from './drawer.module.css'
import type { Panel } from './panels.ts'
import { StatusPanel } from './StatusPanel.tsx'
import { SummaryPanel } from './SummaryPanel.tsx'
import type { VerdictState } from './verdict.ts'

const ICONS: Record<Panel, LucideIcon> = {
  'Needs attention': CircleAlert,
  Setup: Target,
  Notes: FileText,
  Goals: Target,
  Summary: FileText,
  Status: Activity,
  Tasks: ListChecks,
  Builds: Hammer,
  Observations: Eye,
  Artifacts: Folder,
  Decisions: GitPullRequest,
}

export const DRAWER_WIDTH = 440

export interface RoomDrawerProps {
  panel: Panel
  /** The tabs. */
  panels: readonly Panel[]
  /** The actions that wait for the founder. */
  decisions: readonly QueueItem[]
  /** All that waits for the founder. */
  count: number
  verdict: VerdictState
  /** The anchor that a link into the room named. */
  review: string | null
  onPanel(panel: Panel): void
  onArchive(): void
  onClose(): void
}

/** One panel at a time about the initiative or discussion. */
export function RoomDrawer(props: RoomDrawerProps) {
  const { panel, panels, review, onPanel, onClose } = props
  const { mission } = useInRoom()
  const tabs = useArrowGroup<HTMLElement>('across')
  const inDiscussion = isDiscussion(mission.surface)
  const content = useAnchor(review)
  return (
    <Drawer label={panel} closeLabel="Close details" width={DRAWER_WIDTH} onClose={onClose}>
      <div id="initiative-details" className={styles.drawer}>
        <nav
          aria-label={inDiscussion ? 'Company discussion details' : 'Initiative details'}
          className={styles.tabs}
          {...tabs}
        >
          {panels.map(name => {
            const Icon = ICONS[name]
            return (
              <button
                key={name}
                type="button"
                data-stop=""
                tabIndex={-1}
                aria-pressed={name === panel}
                className={name === 'Needs attention' ? styles.urgent : undefined}
                onClick={() => onPanel(name)}
              >
                <Icon aria-hidden="true" />
                {name}
              </button>
            )
          })}
        </nav>
        <div ref={content} key={panel} className={styles.content}>
          <PanelContent {...props} />
        </div>
      </div>
    </Drawer>
  )
}

/** Brings what a link named into view, once, as soon as it is there. */
function useAnchor(review: string | null) {
  const content = useRef<HTMLDivElement>(null)
  const shown = useRef<string | null>(null)
  useEffect(() => {
    if (!review || shown.current === review) return
    const anchor = [...(content.current?.querySelectorAll('[id]') ?? [])].find(({ id }) => id === review)
    if (!anchor) return
    shown.current = review
    anchor.scrollIntoView({ block: 'start' })
  })
  return content
}

function PanelContent({ panel, decisions, count, verdict, onArchive }: RoomDrawerProps) {
  const { mission } = useInRoom()
  switch (panel) {
    case 'Needs attention':
      return <AttentionPanel decisions={decisions} count={count} />
    case 'Setup':
      return (
        <WorkspaceSetupPanel
          conversationId={mission.id}
          setupWork={mission.setupWork}
          closed={mission.closed}
        />
      )
    case 'Notes':
      return (
        <DiscussionNotes
          notes={mission.artifacts.filter(({ kind }) => kind === 'DOCUMENT' || kind === 'DRAFT')}
        />
      )
    case 'Goals':
      return <Goals missionId={mission.id} />
    case 'Summary':
      return <SummaryPanel verdict={verdict} />
    case 'Status':
      return <StatusPanel onArchive={onArchive} />
    case 'Tasks':
      return <InitiativeWork missionId={mission.id} />
    case 'Builds':
      return <BuildsPanel />
    case 'Observations':
      return <InitiativeObservations missionId={mission.id} />
    case 'Artifacts':
      return <ArtifactsPanel />
    case 'Decisions':
      return <DecisionsPanel />
    default:
      return panel satisfies never
  }
}

const Goals = ({ missionId }: { missionId: string }) => (
  <ConversationGoalsPanel inline goals={useConversationGoals(missionId)} />
)
