/*
 * Shows the observations linked to one initiative, each with its state and latest finding. The
 * hook is asked without a mission, so the choice is made here, and the panel then shows one of
 * four things: failure, loading, an empty note or the list.
 */
import { Link } from 'react-router'
import { LoadingIndicator } from '../../../components/LoadingIndicator.tsx'
import { RetryButton } from '../../../components/RetryButton.tsx'
import { useObservations } from '../../../data/observations.data.ts'
import { findingLabel } from '../../../data/observations.model.ts'
import styles from './closing.module.css'
import { SidePanel, SideRow } from './SidePanel.tsx'

/** What watches the outcome of an initiative. */
export function InitiativeObservations({ missionId }: { missionId: string }) {
  const { data, loading, error, retry } = useObservations()
  // Without data this is an empty list too, so the note that nothing is linked may come only after
  // the checks for failure and loading.
  const linked = data?.observations.filter(({ config }) => config.observation.missionId === missionId) ?? []
  // In the finding, `||` passes over empty strings: with headline '' and nextAction 'Ask Kiel.'
  // the latter is shown. An observation without a check yet has just its state and its number of
  // measures.
  return (
    <SidePanel
      title="Observations"
      link={{ to: `/observe/new?missionId=${encodeURIComponent(missionId)}`, label: 'New observation' }}
    >
      {error ? (
        <p role="alert" className={styles.failure}>
          Observations couldn’t be loaded. <RetryButton variant="quiet" retry={retry} />
        </p>
      ) : loading ? (
        <LoadingIndicator compact label="Loading observations…" />
      ) : linked.length === 0 ? (
        <p className={styles.label}>No observations linked yet.</p>
      ) : (
        <ul>
          {linked.map(({ id, config: { name, observation }, latestCheck: check }) => (
            <SideRow
              key={id}
              title={
                <Link to={`/observe/${encodeURIComponent(id)}`} className={styles.link}>
                  {name}
                </Link>
              }
              detail={
                <>
                  <p className={styles.capital}>
                    {observation.status} · {observation.measures.length} measures
                  </p>
                  {check && (
                    <p className={styles.finding}>
                      <span className={styles.capital}>{findingLabel(check.overall)}</span> ·{' '}
                      {check.headline || check.nextAction || check.summary}
                    </p>
                  )}
                </>
              }
            />
          ))}
        </ul>
      )}
    </SidePanel>
  )
}
