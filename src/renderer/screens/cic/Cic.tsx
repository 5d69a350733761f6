import { Chip } from '../../components/Chip.tsx'
import { LinkRow } from '../../components/LinkRow.tsx'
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
          <ul className={styles.list}>
            {queue.pending.map(({ id, title, missionTitle, riskLabel, requestedAt }) => (
              <li key={id}>
                <LinkRow to="/decisions" title={title} detail={missionTitle}>
                  <span className={styles.risk}>
                    <Chip tone={RISK_TONE[riskLabel]}>{riskLabel}</Chip>
                  </span>
                  <span className={styles.age}>{requestedAt}</span>
                </LinkRow>
              </li>
            ))}
          </ul>
        </ReadState>
      </Section>
      <Section label="In motion">
        <ReadState {...board} empty={moving.length === 0 && 'No Initiative is being worked on.'}>
          <ul className={styles.list}>
            {moving.map(({ id, title, summary, stage, activity }) => (
              <li key={id}>
                <LinkRow to={`/initiatives/${id}`} title={title} detail={summary}>
                  {activity}
                  <Chip>{stage}</Chip>
                </LinkRow>
              </li>
            ))}
          </ul>
        </ReadState>
      </Section>
    </div>
  )
}
