import { Plus } from 'lucide-react'
import { useState } from 'react'
import { LinkButton } from '../../components/Button.tsx'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { PageTitle } from '../../components/PageTitle.tsx'
import { Empty, Failed } from '../../components/ReadState.tsx'
import { Tabs } from '../../components/Tabs.tsx'
import { useObservations } from '../../data/observations.data.ts'
import { ObservationEntry } from './ObservationEntry.tsx'
import styles from './Observe.module.css'

const VIEWS = [
  { value: 'active', label: 'Active' },
  { value: 'planned', label: 'Planned' },
  { value: 'paused', label: 'Paused' },
  { value: 'ended', label: 'Ended' },
  { value: 'attention', label: 'Needs attention' },
] as const
type View = (typeof VIEWS)[number]['value']

/** Questions about the company's work, each followed by a few measures. */
export function Observe() {
  const [view, setView] = useState<View>('active')
  const { data, loading, error, retry } = useObservations(
    view === 'attention' ? { attention: true } : { status: view },
  )
  const observations = data?.observations ?? []
  return (
    <>
      <PageTitle
        title="Observe"
        sub="Follow a question about production work, one reading per measure."
        right={
          <LinkButton to="/observe/new" variant="primary">
            <Plus aria-hidden="true" />
            New observation
          </LinkButton>
        }
      />
      <Tabs label="Observation view" tabs={VIEWS} value={view} onChange={setView} />
      {loading ? (
        <LoadingIndicator label="Loading observations…" />
      ) : error ? (
        <Failed error={`Observations couldn’t be loaded: ${error}`} retry={retry} />
      ) : observations.length === 0 ? (
        <Empty title={view === 'attention' ? 'No observations need attention' : `No ${view} observations`}>
          {view === 'active' && 'Create an observation for a feature, experiment, fix, or business question.'}
        </Empty>
      ) : (
        <ul className={styles.list}>
          {observations.map(record => (
            <ObservationEntry key={record.id} record={record} />
          ))}
        </ul>
      )}
    </>
  )
}
