/*
 * Offers the form that starts an initiative, filled in from what the address names: a discussion
 * brief, a measurement snapshot, a customer case, or nothing. originOf reads the query, two hooks
 * fetch the named sources, and notices above the form report each one as loading, failed or
 * attached. Once the sources are there, StartForm gets the opening words and the ids, and on
 * success leads to the new initiative.
 */
import { insightPeriodLabel } from '@quorvane/operating-contracts'
import { Link, useNavigate, useSearchParams } from 'react-router'
import { LoadingIndicator } from '../../../components/LoadingIndicator.tsx'
import { TopBar } from '../../../components/layout/TopBar.tsx'
import { SessionComposer } from '../../../conversation/start/SessionComposer.tsx'
import { useMissionActions } from '../../../data/initiatives.data.ts'
import { useInsightSnapshot } from '../../../data/insights.data.ts'
import { useWorkspaceSettings } from '../../../data/workspace-settings.data.ts'
import { useDiscussionHandoff } from './discussion-handoff.data.ts'
import styles from './NewInitiative.module.css'
import { draftSlot, originOf, prefilledObjective } from './prefill.ts'
import { useRoomAhead } from './room-ahead.ts'

/** Where a founder says what should happen. */
export function NewInitiative() {
  useRoomAhead()
  const [query] = useSearchParams()
  const origin = originOf(query)
  const handoff = useDiscussionHandoff(origin.handoffId)
  const measured = useInsightSnapshot(origin.snapshotId)
  const brief = handoff.data
  const snapshot = measured.data
  // A source that the address does not name holds nothing up, but a named one must have arrived.
  // If its read fails, only the alert shows, so no initiative starts without the evidence it was
  // meant to carry.
  const ready = (!origin.handoffId || brief) && (!origin.snapshotId || snapshot)
  // Both the draft's id and the key of StartForm: another slot mounts a fresh composer, which
  // takes up the new opening words instead of keeping the old ones.
  const slot = draftSlot(origin, { brief, snapshot })
  return (
    <div className={styles.page}>
      <TopBar back={{ to: '/initiatives', label: 'Back to initiatives' }} title="New initiative" />
      <div className={styles.body}>
        <p className={styles.intro}>
          Start with a question, an outcome, or a problem you want to work through.
        </p>
        {measured.loading && <LoadingIndicator compact label="Loading measurement evidence…" />}
        {measured.error && (
          <p role="alert" className={styles.failure}>
            Could not attach measurements: {measured.error}
          </p>
        )}
        {snapshot && (
          <p className={styles.origin}>
            Attached: {snapshot.source.label} · {insightPeriodLabel(snapshot.query.period)}.{' '}
            <Link to={`/insights?snapshot=${encodeURIComponent(snapshot.id)}`}>View evidence</Link>
          </p>
        )}
        {handoff.loading && <LoadingIndicator compact label="Loading discussion brief…" />}
        {handoff.error && (
          <p role="alert" className={styles.failure}>
            Could not attach this brief: {handoff.error}
          </p>
        )}
        {brief && (
          <p className={styles.origin}>
            Started from a discussion brief.{' '}
            <Link to={`/initiatives/${encodeURIComponent(brief.sourceDiscussionId)}`}>
              Source conversation
            </Link>
          </p>
        )}
        {ready && (
          <StartForm
            key={slot}
            slot={slot}
            objective={prefilledObjective(origin, { brief, snapshot })}
            from={{
              ...(origin.handoffId &&
                brief && {
                  discussionHandoffId: origin.handoffId,
                  discussionHandoffVersionId: brief.sourceVersionId,
                }),
              ...(origin.snapshotId && { measurementSnapshotId: origin.snapshotId }),
              ...(origin.caseId && { caseId: origin.caseId }),
            }}
          />
        )}
      </div>
    </div>
  )
}

interface StartFormProps {
  slot: string
  objective: string
  /**
   * Holds only what the address named, as absent ids are left out rather than sent empty. The two
   * handoff ids come together: the version is the one the brief was read at.
   */
  from: {
    discussionHandoffId?: string
    discussionHandoffVersionId?: string
    measurementSnapshotId?: string
    caseId?: string
  }
}

function StartForm({ slot, objective: initialObjective, from }: StartFormProps) {
  const navigate = useNavigate()
  const { data: settings } = useWorkspaceSettings()
  const { start, starting, pickDirectory } = useMissionActions()
  return (
    <SessionComposer
      kind="initiative"
      expanded
      startsAlone
      draftId={slot}
      initialObjective={initialObjective}
      workingDirectories={settings?.workingDirectories ?? []}
      onPickDirectory={pickDirectory}
      starting={starting}
      onStart={async ({ objective, ...selection }, isCurrent) => {
        // The source ids are spread last, so nothing in the composer's selection can replace them.
        const id = await start(objective, { ...selection, ...from })
        // Thrown, not returned, so that the composer sees a failed start and the code below does
        // not navigate to an address without an id.
        if (!id) throw new Error('Select a workspace before starting an initiative.')
        // Asked after the wait, because things may have changed while the request ran. The
        // initiative exists by then either way; only the move to its page is skipped.
        if (isCurrent()) navigate(`/initiatives/${id}`)
      }}
    />
  )
}
