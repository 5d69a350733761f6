import type { ObservationRecord } from '@quorvane/api-server'
import { Link } from 'react-router'
import { List } from '../../components/list/List.tsx'
import { ListRow } from '../../components/list/ListRow.tsx'
import { ReadState } from '../../components/ReadState.tsx'
import { Section } from '../../components/Section.tsx'
import { useObservations } from '../../data/observations.data.ts'
import { findingLabel, observationFailure, observationTime } from '../../data/observations.model.ts'
import styles from './Cic.module.css'

/** What the founder should look at among the things that agents watch. */
export function ObserveAttention() {
  const { data, error, ...state } = useObservations({ attention: true })
  const observations = data?.observations ?? []
  return (
    <Section
      label="Observe attention"
      right={
        <Link to="/observe" className={styles.all}>
          All observations
        </Link>
      }
    >
      <ReadState
        {...state}
        skeleton={{ label: 'Loading observation findings…' }}
        error={error && 'Observation findings couldn’t be loaded.'}
        empty={observations.length === 0 && 'No observations currently need attention.'}
      >
        <List lines="wrapped">
          {observations.map(observation => (
            <ObservationRow key={observation.id} observation={observation} />
          ))}
        </List>
      </ReadState>
    </Section>
  )
}

function ObservationRow({ observation }: { observation: ObservationRecord }) {
  const { id, config, latestCheck: check, currentRun } = observation
  const failure = observationFailure(observation)
  const runId = failure?.id ?? check?.runId
  const at = failure?.createdAt ?? check?.checkedAt
  const words = failure
    ? failure.errorMessage || 'The check could not finish.'
    : check
      ? `${findingLabel(check.overall)} · ${check.attention.reason || check.headline || check.nextAction || check.summary}`
      : currentRun?.errorMessage || 'Review the measurement failure.'
  return (
    <ListRow
      to={`/observe/${encodeURIComponent(id)}${runId ? `?check=${encodeURIComponent(runId)}` : ''}`}
      lead={<span className={styles.ring} />}
      title={config.name}
      detail={words}
      cells={[at ? observationTime(at) : 'No completed check']}
    />
  )
}
