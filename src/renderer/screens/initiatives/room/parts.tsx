// The cards and panels that the room places and that have their home elsewhere. Each is given here exactly what the
// room hands it; whoever builds one replaces its stand-in by an export of the real part.
import { FileText } from 'lucide-react'
import { Link } from 'react-router'
import { Chip } from '../../../components/Chip.tsx'
import type { InitiativeDesignJob } from '../../../data/initiative-links.model.ts'
import { designStatus } from '../designs/design-status.ts'
import { StreamLine } from './StreamLine.tsx'

// --- In the stream

export { ClosingReviewCard } from '../closing/ClosingReviewCard.tsx'
export { SetupItemCard } from '../closing/SetupItemCard.tsx'
export { InitiativeDesignCard } from '../designs/InitiativeDesignCard.tsx'
export { PlanApprovalCard } from '../plan/PlanApprovalCard.tsx'
export { PlanDrafts } from '../plan/PlanDrafts.tsx'
export { WorkingDocument } from '../plan/WorkingDocument.tsx'

export const DiscussionIdeaHandoff = (_: { discussionId: string; messageId: string; content: string }) => null

/** What the closing review and setup cards do; a failure shows as `error` beneath them. */
export { useInitiativeCloseout } from '../closing/closeout.data.ts'

// --- Over the room

export { DesignViewer } from '../designs/DesignViewer.tsx'
export { PlanReader } from '../plan/PlanReader.tsx'

// --- In the drawer

export { InitiativeWork } from '../closing/InitiativeWork.tsx'
export { WorkspaceSetupPanel } from '../closing/WorkspaceSetupPanel.tsx'

export const DiscussionNotes = ({ notes }: { notes: { id: string; title: string }[] }) =>
  notes.map(({ id, title }) => <DocumentLink key={id} id={id} title={title} />)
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
