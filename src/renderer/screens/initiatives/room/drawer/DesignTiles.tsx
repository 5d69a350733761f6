import { isDiscussion } from '@quorvane/operating-contracts'
import { Link } from 'react-router'
import { Button } from '../../../../components/Button.tsx'
import { Chip } from '../../../../components/Chip.tsx'
import type { InitiativeDesignJob } from '../../../../data/initiative-links.model.ts'
import { displayCase } from '../../../../lib/display-case.ts'
import { useLeadOn } from '../../../../lib/scope.ts'
import { useOpenDesignHandoff } from '../../../design/embed.ts'
import { LeftInStudio } from '../../designs/DesignScreens.tsx'
import { useDesignApproval } from '../design-approval.ts'
import { useInRoom } from '../in-room.ts'
import styles from './drawer.module.css'
import { designsIn, type Panel } from './panels.ts'

function summaryOf({ summary, status }: InitiativeDesignJob, inDiscussion: boolean): string {
  if (summary) return summary
  switch (status) {
    case 'queued':
      return 'Waiting for the workspace desktop to claim this Studio job.'
    case 'running':
      return 'Design Studio is generating and visually inspecting the requested screens.'
    case 'failed':
      return 'The design run failed.'
    default:
      return inDiscussion
        ? 'The rendered concept is ready to review in Design Studio.'
        : 'The rendered Studio handoff is ready for review.'
  }
}

/** The design jobs that belong into one panel. */
export function DesignTiles({ panel }: { panel: Panel }) {
  const { mission } = useInRoom()
  const handoff = useOpenDesignHandoff()
  return designsIn(panel, mission).map(job => <DesignTile key={job.jobId} job={job} handoff={handoff} />)
}

function DesignTile({
  job,
  handoff,
}: {
  job: InitiativeDesignJob
  handoff: ReturnType<typeof useOpenDesignHandoff>
}) {
  const { mission, actions } = useInRoom()
  const leadOn = useLeadOn()
  const { canApprove, approving, approveError, changedInStudio, toComposer, onApprove } =
    useDesignApproval(job)
  const { jobId, artifactId } = job
  async function openInStudio() {
    const goOn = leadOn()
    const project = await handoff.open(jobId)
    if (project) goOn(`/design?project=${encodeURIComponent(project)}`)
  }
  return (
    <section id={`design-${jobId}`} aria-label={`Design review: ${job.title}`} className={styles.tile}>
      <header>
        <h3>Design review</h3>
        <Chip tone={job.status === 'review' ? 'amb' : job.status === 'failed' ? 'crit' : 'mut'}>
          {displayCase(job.status)}
        </Chip>
      </header>
      <b>{job.title}</b>
      <p>{summaryOf(job, isDiscussion(mission.surface))}</p>
      {handoff.failure?.jobId === jobId && (
        <p role="alert" className={styles.error}>
          {handoff.failure.message}
        </p>
      )}
      {job.status === 'failed' && !mission.closed && (
        <footer>
          <Button size="small" busy={actions.retryingDesign} onClick={() => actions.retryDesign(jobId)}>
            Try again
          </Button>
        </footer>
      )}
      {job.status === 'failed' && actions.retryDesignError && (
        <p role="alert" className={styles.error}>
          {actions.retryDesignError}
        </p>
      )}
      <LeftInStudio job={job} changedInStudio={changedInStudio} toComposer={toComposer} />
      {(artifactId || canApprove) && (
        <footer>
          {artifactId && (
            <>
              <Button size="small" disabled={handoff.opening === jobId} onClick={openInStudio}>
                Open in Design Studio
              </Button>
              <Link to={`/artifacts/${encodeURIComponent(artifactId)}`} className={styles.link}>
                View handoff
              </Link>
            </>
          )}
          {canApprove && (
            <Button
              variant="primary"
              size="small"
              busy={approving}
              busyLabel="Recording approval…"
              onClick={onApprove}
            >
              Approve exact design
            </Button>
          )}
        </footer>
      )}
      {approveError && (
        <p role="alert" className={styles.error}>
          Approval was not recorded: {approveError}
        </p>
      )}
    </section>
  )
}
