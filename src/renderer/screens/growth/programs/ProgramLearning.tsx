import type { ContentDecision, ContentProgram } from '@quorvane/api-server'
import { LESSON_DECISIONS } from '@quorvane/operating-contracts'
import { Button } from '../../../components/Button.tsx'
import { Chip } from '../../../components/Chip.tsx'
import { Failed } from '../../../components/ReadState.tsx'
import { Section } from '../../../components/Section.tsx'
import { useFailure } from '../../../data/drafts/late-failure.ts'
import { useContentDecisions, useContentProgramResults } from '../../../data/programs.data.ts'
import { formatDateTime } from '../../../lib/dates.ts'
import { failureMessage } from '../../../lib/errors.ts'
import { LessonForm } from './LessonForm.tsx'
import styles from './programs.module.css'

/** What the founder takes from the readings of the current version, for its coming briefs. */
export function ProgramLearning({ program }: { program: ContentProgram }) {
  const lessons = useContentDecisions(program.id)
  const readings = useContentProgramResults(program.id)
  const [failure, setFailure] = useFailure(`lessons ${program.id}`)
  const error = lessons.error ?? readings.error ?? failure
  const current = lessons.decisions.filter(one => one.document.programVersionId === program.versionId)

  function decide(lesson: ContentDecision, status: 'accepted' | 'rejected') {
    setFailure(null)
    lessons
      .decide(lesson, status)
      .catch(cause => setFailure(failureMessage(cause, 'The decision changed. Reload and review it again.')))
  }
  return (
    <Section label="What to try next" name="Content learning">
      <div className={styles.stack}>
        <p className={styles.quiet}>Cite saved organic readings to propose a lesson for future briefs.</p>
        {error && <Failed error={error} />}
        {lessons.truncated ? (
          <p>
            The decision history limit was reached. Review is unavailable until the full history can be
            loaded.
          </p>
        ) : (
          <div className={styles.learning}>
            <div className={styles.stack}>
              {current.map(lesson => (
                <Lesson key={lesson.id} lesson={lesson} busy={lessons.busy} onDecide={decide} />
              ))}
            </div>
            <LessonForm program={program} lessons={lessons} readings={readings} onFailure={setFailure} />
          </div>
        )}
      </div>
    </Section>
  )
}

const TONES = { proposed: 'amb', accepted: 'ok', rejected: 'mut' } as const

function Lesson({
  lesson,
  busy,
  onDecide,
}: {
  lesson: ContentDecision
  busy: boolean
  onDecide(lesson: ContentDecision, status: 'accepted' | 'rejected'): void
}) {
  const { title, status, decision, rationale, limitations, evidenceIds } = lesson.document
  return (
    <article aria-label={title} className={styles.lesson}>
      <header>
        <h3>{title}</h3>
        <Chip tone={TONES[status]}>{status}</Chip>
      </header>
      <p className={styles.quiet}>{LESSON_DECISIONS[decision]}</p>
      <p className={styles.written}>{rationale}</p>
      {limitations.length > 0 && <p className={styles.quiet}>Limits: {limitations.join(' · ')}</p>}
      <p className={styles.quiet}>
        {evidenceIds.length} saved reading(s) · {formatDateTime(lesson.createdAt)}
      </p>
      {status === 'proposed' && (
        <div className={styles.buttons}>
          <Button size="small" disabled={busy} onClick={() => onDecide(lesson, 'rejected')}>
            Reject
          </Button>
          <Button size="small" variant="primary" disabled={busy} onClick={() => onDecide(lesson, 'accepted')}>
            Accept for future briefs
          </Button>
        </div>
      )}
    </article>
  )
}
