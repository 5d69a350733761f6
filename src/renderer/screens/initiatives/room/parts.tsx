// The cards and panels that the room places and that have their home elsewhere. Each is given here exactly what the
// room hands it; whoever builds one replaces its stand-in by an export of the real part.
import type { ClosingReview, SetupItem } from '@quorvane/api-server'
import { FileText } from 'lucide-react'
import { Link } from 'react-router'
import { Chip } from '../../../components/Chip.tsx'
import type { InitiativeDesignJob } from '../../../data/initiative-links.model.ts'
import { StreamLine } from './StreamLine.tsx'

// --- In the stream

export { PlanApprovalCard } from '../plan/PlanApprovalCard.tsx'
export { PlanDrafts } from '../plan/PlanDrafts.tsx'
export { WorkingDocument } from '../plan/WorkingDocument.tsx'

/** In the bare form that stands inside a design line. */
export const InitiativeDesignCard = (_: {
  job: InitiativeDesignJob
  superseded: boolean
  canApprove: boolean
  approving: boolean
  approveError: string | null
  onApprove(): void
  /** Null shows the whole design. */
  onView(screenId: string | null): void
}) => null

export const ClosingReviewCard = ({
  review,
}: {
  review: ClosingReview & { releasable: boolean }
  setup: SetupItem[]
  onRelease(): void
  onTurnOn(id: string): void
}) => <DocumentLink id={review.artifactId} title="Closing review" />

export const SetupItemCard = ({ item }: { item: SetupItem; onTurnOn(id: string): void }) => <p>{item.name}</p>

export const DiscussionIdeaHandoff = (_: { discussionId: string; messageId: string; content: string }) => null

/** What the closing review and setup cards do; a failure shows as `error` beneath them. */
export const useInitiativeCloseout = () => ({
  turnOn: async (_id: string) => {},
  release: async (_missionId: string) => {},
  busy: false,
  error: null as string | null,
})

// --- Over the room

export { PlanReader } from '../plan/PlanReader.tsx'

export const DesignViewer = (_: {
  job: InitiativeDesignJob
  superseded: boolean
  focus: string | null
  canApprove: boolean
  approving: boolean
  approveError: string | null
  onApprove(): void
  onRequestChanges(): void
  onClose(): void
}) => null

// --- In the drawer

export const WorkspaceSetupPanel = (_: { conversationId: string; setupWork: number; closed: boolean }) => null
export const DiscussionNotes = ({ notes }: { notes: { id: string; title: string }[] }) =>
  notes.map(({ id, title }) => <DocumentLink key={id} id={id} title={title} />)
export const InitiativeWork = (_: { missionId: string }) => null
export const InitiativeAds = (_: { missionId: string }) => null
export const InitiativeObservations = (_: { missionId: string }) => null

/** The actions of one initiative that wait for the founder. */
export const DecisionQueue = (_: { missionId: string }) => <Link to="/decisions">Open Decisions</Link>

// --- In the top bar of a discussion

export const CompanyDocumentLink = () => null

/** "Superseded" for a job that a newer one of its project replaced, whatever its status. */
export const DesignStatus = ({ job, superseded }: { job: InitiativeDesignJob; superseded: boolean }) => (
  <Chip tone={job.status === 'review' && !superseded ? 'amb' : 'dim'}>
    {superseded ? 'Superseded' : job.status}
  </Chip>
)

const DocumentLink = ({ id, title }: { id: string; title: string }) => (
  <StreamLine
    icon={<FileText />}
    kind="Document"
    title={<Link to={`/artifacts/${encodeURIComponent(id)}`}>{title}</Link>}
  />
)
