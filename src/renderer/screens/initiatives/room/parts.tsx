// The cards and panels that the room places and that have their home elsewhere. Each is given here exactly what the
// room hands it; whoever builds one replaces its stand-in by an export of the real part.
import type { ClosingReview, SetupItem } from '@quorvane/api-server'
import { FileText } from 'lucide-react'
import { Link } from 'react-router'
import { Chip } from '../../../components/Chip.tsx'
import type { InitiativeDesignJob } from '../../../data/initiative-links.model.ts'
import { designStatus } from '../designs/design-status.ts'
import { StreamLine } from './StreamLine.tsx'

// --- In the stream

export { InitiativeDesignCard } from '../designs/InitiativeDesignCard.tsx'
export { PlanApprovalCard } from '../plan/PlanApprovalCard.tsx'
export { PlanDrafts } from '../plan/PlanDrafts.tsx'
export { WorkingDocument } from '../plan/WorkingDocument.tsx'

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

export { DesignViewer } from '../designs/DesignViewer.tsx'
export { PlanReader } from '../plan/PlanReader.tsx'

// --- In the drawer

export const WorkspaceSetupPanel = (_: { conversationId: string; setupWork: number; closed: boolean }) => null
export const DiscussionNotes = ({ notes }: { notes: { id: string; title: string }[] }) =>
  notes.map(({ id, title }) => <DocumentLink key={id} id={id} title={title} />)
export const InitiativeWork = (_: { missionId: string }) => null
export const InitiativeAds = (_: { missionId: string }) => null
export const InitiativeObservations = (_: { missionId: string }) => null

// --- In the top bar of a discussion

export const CompanyDocumentLink = () => null

/** "Superseded" for a job that a newer one of its project replaced, whatever its status. */
export function DesignStatus({ job, superseded }: { job: InitiativeDesignJob; superseded: boolean }) {
  const { label, tone } = designStatus(job, superseded)
  return <Chip tone={tone}>{label}</Chip>
}

const DocumentLink = ({ id, title }: { id: string; title: string }) => (
  <StreamLine
    icon={<FileText />}
    kind="Document"
    title={<Link to={`/artifacts/${encodeURIComponent(id)}`}>{title}</Link>}
  />
)
