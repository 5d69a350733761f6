/*
 * Shows a notice when this project holds an initiative's design and has moved on since the
 * delivery, with a link to that design's review.
 */
import type { ProjectSummary } from '@shared/studio/project.ts'
import { LinkButton } from '../../../components/Button.tsx'
import { Notice } from '../../../components/Notice.tsx'
import { useWorkspaceDesigns } from '../studio/designs.data.ts'
import { isChangedSince } from './hand-off.ts'

/** The founder corrects a design here, and its initiative goes on with the one that was delivered. */
export function ChangedSinceHandOff({ project }: { project: ProjectSummary }) {
  const { designs } = useWorkspaceDesigns()
  // A design without an initiative is passed over, as the link needs its id. Delivered at
  // checkpoint 2, a design counts as changed at head 3.
  const design = designs.find(one => one.initiativeId && isChangedSince(project, one))
  if (!design) return null
  const { initiativeId, jobId } = design
  return (
    <Notice
      actions={
        <LinkButton size="small" to={`/initiatives/${initiativeId}?review=design-${jobId}`}>
          Open the initiative
        </LinkButton>
      }
    >
      The initiative has this design without your latest changes, and so would a Build. To include them, ask
      there for the design as it stands in the studio.
    </Notice>
  )
}
