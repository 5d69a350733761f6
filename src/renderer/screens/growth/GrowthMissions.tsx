import { Link } from 'react-router'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { List } from '../../components/list/List.tsx'
import { ListRow } from '../../components/list/ListRow.tsx'
import { Empty, Failed } from '../../components/ReadState.tsx'
import { Section } from '../../components/Section.tsx'
import { useGrowthMissions } from '../../data/social.data.ts'
import { displayCase } from '../../lib/display-case.ts'
import styles from './growth.module.css'

export function GrowthMissions() {
  const { missions, loading, error, retry } = useGrowthMissions()
  return (
    <Section
      label="Growth initiatives"
      right={
        <Link to="/automations" className={styles.link}>
          Automations
        </Link>
      }
    >
      {loading ? (
        <LoadingIndicator label="Loading conversations…" />
      ) : error && !missions.length ? (
        <Failed error={error} retry={retry} />
      ) : missions.length ? (
        <List label="Growth initiatives">
          {missions.map(({ id, title, stage }) => (
            <ListRow key={id} to={`/initiatives/${id}`} title={title} cells={[displayCase(stage)]} />
          ))}
        </List>
      ) : (
        <Empty>No Growth initiatives yet.</Empty>
      )}
    </Section>
  )
}
