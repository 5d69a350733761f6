import { Link } from 'react-router'
import { Button } from '../../../components/Button.tsx'
import { Chip } from '../../../components/Chip.tsx'
import { Toned } from '../../../components/Toned.tsx'
import { counted } from '../../../lib/counted.ts'
import { displayCase } from '../../../lib/display-case.ts'
import { mediaSrc } from '../../../lib/media-files.ts'
import { CandidateRevision } from './CandidateRevision.tsx'
import type { CandidateCardProps } from './candidate-props.ts'
import styles from './production.module.css'

const Film = ({ mediaId, label }: { mediaId: string; label: string }) => (
  // biome-ignore lint/a11y/useMediaCaption: its captions are in the picture
  <video src={mediaSrc(mediaId)} controls playsInline preload="metadata" aria-label={label} />
)

export function CandidateCard(props: CandidateCardProps) {
  const { run, candidate, busy } = props
  const { id, versionId, document } = candidate
  const { title, scenes, script } = document
  const take = scenes.find(({ selectedMediaId }) => selectedMediaId)?.selectedMediaId
  const attempts = run.attempts.filter(({ projectId }) => projectId === id).length
  const reviews = run.findings.filter(({ subjectVersionId }) => subjectVersionId === versionId)
  const cuts = run.renders.filter(({ projectId }) => projectId === id)
  const cut = cuts.find(
    ({ projectVersionId, status }) => projectVersionId === versionId && status === 'ready',
  )
  const isOutdated = !cut && cuts.some(({ projectVersionId }) => projectVersionId !== versionId)
  return (
    <article className={styles.candidate} aria-label={title}>
      <header>
        <b>{title}</b>
        <Chip>{scenes.length} scenes</Chip>
      </header>
      {take ? <Film mediaId={take} label={`${title} selected take`} /> : <p>No take selected yet.</p>}
      <p className={styles.written}>{script || 'Storyboard in progress.'}</p>
      {scenes.length > 0 && (
        <ol>
          {scenes.map(scene => (
            <li key={scene.id}>
              {`${scene.title} · ${scene.durationSeconds}s · ${scene.selectedMediaId ? 'take selected' : 'awaiting take'}`}
              {scene.caption.trim() && <small>Caption: {scene.caption}</small>}
            </li>
          ))}
        </ol>
      )}
      <p className={styles.quiet}>
        {`${counted(attempts, 'generation attempt')} · ${counted(reviews.length, 'saved review')}`}
      </p>
      {reviews.slice(0, 2).map(review => (
        <div key={review.id} className={styles.findings}>
          <b>{`${displayCase(review.stage)} review · ${displayCase(review.decision.replaceAll('_', ' '))}`}</b>
          {review.findings.map(({ criterionId, verdict, note }) => (
            <span key={criterionId}>{`${displayCase(verdict)}: ${note}`}</span>
          ))}
        </div>
      ))}
      {cut && (
        <>
          <Toned tone="ok">Saved cut available</Toned>
          {cut.mediaId && <Film mediaId={cut.mediaId} label={`${title} saved cut`} />}
          {cut.reviewId &&
            run.state === 'ready' &&
            (cut.id === run.selectedRenderId ? (
              <Toned tone="ok">Selected final cut</Toned>
            ) : (
              <Button disabled={busy} onClick={() => props.onSelect(cut.id)}>
                Choose this final cut
              </Button>
            ))}
        </>
      )}
      {isOutdated && (
        <p className={styles.error}>Edits changed this candidate. Render a new cut before publication.</p>
      )}
      <CandidateRevision {...props} />
      <Link to={`/video/${encodeURIComponent(id)}`}>Open manual editor</Link>
    </article>
  )
}
