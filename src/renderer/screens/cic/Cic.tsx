import { Link } from 'react-router'
import { LinkButton } from '../../components/Button.tsx'
import { Chip } from '../../components/Chip.tsx'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { List } from '../../components/list/List.tsx'
import { ListRow } from '../../components/list/ListRow.tsx'
import { PageTitle } from '../../components/PageTitle.tsx'
import { Empty, Failed } from '../../components/ReadState.tsx'
import { Section } from '../../components/Section.tsx'
import type { BoardMission } from '../../data/initiatives.model.ts'
import { DecisionQueue } from '../decisions/embed.ts'
import { CicAutomationBrief } from './AgentUpdates.tsx'
import { AttentionRow } from './AttentionRow.tsx'
import styles from './Cic.module.css'
import { useCicOverview } from './overview.data.ts'

/** Home: what waits for the founder, then what moves on without them. */
export function Cic() {
  const { attention, inProgress, loading, failed, retry } = useCicOverview()
  return (
    <div className={styles.page}>
      <PageTitle title="CIC" right={<LinkButton to="/initiatives">All initiatives</LinkButton>} />
      {failed ? (
        <Failed error="Your overview couldn’t be loaded." retry={retry} retryLabel="Retry" />
      ) : loading ? (
        <LoadingIndicator label="Loading your overview…" />
      ) : (
        <>
          <Section label="Needs your attention">
            <div className={styles.attention}>
              <DecisionQueue />
              {attention.length > 0 && (
                <ul aria-label="Also waiting">
                  {attention.map(item => (
                    <AttentionRow key={item.id} item={item} />
                  ))}
                </ul>
              )}
            </div>
          </Section>
          <CicAutomationBrief />
          <InProgress missions={inProgress} />
        </>
      )}
    </div>
  )
}

const SHOWN = 5

const InProgress = ({ missions }: { missions: BoardMission[] }) => (
  <Section
    label="In progress"
    right={
      missions.length > SHOWN && (
        <Link to="/initiatives" className={styles.all}>
          View all {missions.length} initiatives
        </Link>
      )
    }
  >
    {missions.length === 0 ? (
      <Empty>No initiatives in preparation or implementation.</Empty>
    ) : (
      <List columns="64px 64px">
        {missions.slice(0, SHOWN).map(({ id, title, summary, stage, activity }) => (
          <ListRow
            key={id}
            to={`/initiatives/${id}`}
            title={title}
            detail={summary}
            cells={[<Chip>{stage}</Chip>, activity]}
          />
        ))}
      </List>
    )}
  </Section>
)
