import { Chip } from '../../components/Chip.tsx'
import { List } from '../../components/list/List.tsx'
import { ListRow } from '../../components/list/ListRow.tsx'
import { PageTitle } from '../../components/PageTitle.tsx'
import { ReadState } from '../../components/ReadState.tsx'
import { Section } from '../../components/Section.tsx'
import { useDecisionQueue } from '../../data/decisions.data.ts'
import { inMotion } from '../../data/initiatives.model.ts'
import { useMissionBoard } from '../../data/mission-board.data.ts'
import styles from './Cic.module.css'

const RISK_TONE = { HIGH: 'crit', MED: 'mut', LOW: 'dim' } as const

/** Home: what waits for the founder, then what moves on without them. */
export function Cic() {
  const queue = useDecisionQueue()
  const { missions, ...board } = useMissionBoard()
  const moving = missions.filter(inMotion)
  return (
    <div className={styles.page}>
      <PageTitle title="CIC" />
      <Section label="Awaiting approval">
        <ReadState
          loading={queue.loading}
          error={queue.loadError}
          retry={queue.retry}
          empty={queue.pending.length === 0 && 'Nothing awaits your approval.'}
        >
          <List columns="44px 32px">
            {queue.pending.map(({ id, title, missionTitle, riskLabel, requestedAt }) => (
              <ListRow
                key={id}
                to="/decisions"
                title={title}
                detail={missionTitle}
                cells={[<Chip tone={RISK_TONE[riskLabel]}>{riskLabel}</Chip>, requestedAt]}
              />
            ))}
          </List>
        </ReadState>
      </Section>
      <Section label="In motion">
        <ReadState {...board} empty={moving.length === 0 && 'No Initiative is being worked on.'}>
          <List columns="64px 64px">
            {moving.map(({ id, title, summary, stage, activity }) => (
              <ListRow
                key={id}
                to={`/initiatives/${id}`}
                title={title}
                detail={summary}
                cells={[<Chip>{stage}</Chip>, activity]}
              />
            ))}
          </List>
        </ReadState>
      </Section>
    </div>
  )
}
