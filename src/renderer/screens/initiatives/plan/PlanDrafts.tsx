import { useId } from 'react'
import { Link } from 'react-router'
import { Button } from '../../../components/Button.tsx'
import { LoadingIndicator } from '../../../components/LoadingIndicator.tsx'
import { useUnfolded } from '../../../conversation/stream/unfolded.ts'
import { useArtifact } from '../artifacts.data.ts'
import { useInRoom } from '../room/in-room.ts'
import type { PlanReading } from '../room/overlays.ts'
import { PlanExcerpt, ReadWhole } from './PlanExcerpt.tsx'
import styles from './plan.module.css'

type OnRead = (reading: PlanReading) => void

/** The plans that an agent is writing, beside each other: a specification next to the plan that answers it. */
export const PlanDrafts = ({ artifactIds, onRead }: { artifactIds: string[]; onRead: OnRead }) => (
  // biome-ignore lint/a11y/useSemanticElements: nothing is filled in here
  <div role="group" aria-label="Plan documents" className={styles.drafts}>
    {artifactIds.map(id => (
      <PlanDraftCard key={id} artifactId={id} onRead={onRead} />
    ))}
  </div>
)

function PlanDraftCard({ artifactId, onRead }: { artifactId: string; onRead: OnRead }) {
  const { artifact } = useArtifact(artifactId)
  const { decisions } = useInRoom().mission
  // What was written after the approval is a draft again.
  const approved = decisions.some(
    ({ kind, status, at }) =>
      kind === 'approve_initiative_plan' &&
      (status === 'Approved' || status === 'Executed') &&
      artifact &&
      Date.parse(artifact.updatedAt) <= Date.parse(at),
  )
  const name = approved ? 'Approved plan' : 'Plan draft'
  const [open, toggle] = useUnfolded(`draft ${artifactId}`, true)
  const body = useId()
  const read = () => onRead({ artifactId })
  return (
    <section aria-label={`${name}: ${artifact?.title ?? 'loading'}`} className={styles.card}>
      <header className={styles.head}>
        <b>{name}</b>
        <span title={artifact?.title}>
          {artifact?.title ?? <LoadingIndicator compact label="Loading plan…" />}
        </span>
        <Button variant="quiet" size="small" aria-expanded={open} aria-controls={body} onClick={toggle}>
          {open ? 'Hide' : 'Preview'}
        </Button>
      </header>
      {open && artifact && (
        <div id={body} className={styles.body}>
          <PlanExcerpt content={artifact.content} onRead={read} />
          <div className={styles.links}>
            <ReadWhole thing="plan" onRead={read} />
            <VersionsLink artifactId={artifactId} />
          </div>
        </div>
      )}
    </section>
  )
}

export const VersionsLink = ({ artifactId }: { artifactId: string }) => (
  <Link to={`/artifacts/${encodeURIComponent(artifactId)}`} className={styles.link}>
    Versions
  </Link>
)
