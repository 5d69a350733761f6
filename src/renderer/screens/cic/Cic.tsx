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
import { counted } from '../../lib/counted.ts'
import { DecisionQueue } from '../decisions/embed.ts'
import { CicAutomationBrief } from './AgentUpdates.tsx'
import { AttentionRow } from './AttentionRow.tsx'
import { BusinessSnapshot } from './BusinessSnapshot.tsx'
import styles from './Cic.module.css'
import { ObserveAttention } from './ObserveAttention.tsx'
import { useCicOverview } from './overview.data.ts'
import { SinceYesterday } from './SinceYesterday.tsx'
import { CustomersLink, customersWords } from './Waiting.tsx'

/** Home in one look: what waits for the founder, what moves on without them, and what changed since yesterday. */
export function Cic() {
  const { attention, waiting, putOff, customers, inProgress, news, loading, failed, retry } = useCicOverview()
  return (
    <div className={styles.page}>
      <PageTitle title="CIC" right={<LinkButton to="/initiatives">All initiatives</LinkButton>} />
      {failed ? (
        <Failed error="Your overview couldn’t be loaded." retry={retry} />
      ) : loading ? (
        <LoadingIndicator label="Loading your overview…" />
      ) : (
        <>
          <Summary
            parts={[
              [WAITING, waitingWords(waiting, putOff, customers)],
              [MOVING, `${counted(inProgress.length, 'initiative')} in progress`],
              ...(news ? [[CHANGED, `${counted(news.length, 'change')} since yesterday`] as Part] : []),
            ]}
          />
          <div className={styles.overview}>
            <div className={styles.column}>
              <div id={WAITING}>
                <Section label="Needs your attention">
                  <div className={styles.attention}>
                    {customers > 0 && (
                      <p>
                        <CustomersLink customers={customers} />
                      </p>
                    )}
                    <DecisionQueue amongOthers={attention.length + customers > 0} />
                    {attention.length > 0 && (
                      <ul aria-label="Also waiting">
                        {attention.map(item => (
                          <AttentionRow key={item.id} item={item} />
                        ))}
                      </ul>
                    )}
                  </div>
                </Section>
              </div>
            </div>
            <div className={styles.column}>
              <div id={MOVING}>
                <InProgress missions={inProgress} />
              </div>
              <div id={CHANGED}>{news && <SinceYesterday news={news} />}</div>
              <ObserveAttention />
              <BusinessSnapshot />
              <CicAutomationBrief />
            </div>
          </div>
        </>
      )}
    </div>
  )
}

const [WAITING, MOVING, CHANGED] = ['home-waiting', 'home-moving', 'home-changed']

function waitingWords(waiting: number, putOff: number, customers: number) {
  if (waiting) return `${counted(waiting, 'thing')} for you to decide`
  if (customers) return customersWords(customers)
  return putOff ? `${counted(putOff, 'decision')} put off for later` : 'Nothing waits for you'
}

type Part = [place: string, words: string]

/** The whole company in one line; each part leads to its place on the page. */
const Summary = ({ parts }: { parts: Part[] }) => (
  <p className={styles.summary}>
    {parts.map(([place, words]) => (
      <button
        key={place}
        type="button"
        onClick={() => document.getElementById(place)?.scrollIntoView({ block: 'start' })}
      >
        {words}
      </button>
    ))}
  </p>
)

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
      <Empty
        action={
          <LinkButton size="small" to="/initiatives/new">
            New initiative
          </LinkButton>
        }
      >
        No initiatives in preparation or implementation.
      </Empty>
    ) : (
      <List columns="64px 64px">
        {missions.slice(0, SHOWN).map(({ id, title, stage, activity }) => (
          <ListRow
            key={id}
            to={`/initiatives/${id}`}
            title={title}
            cells={[<Chip>{stage}</Chip>, activity]}
          />
        ))}
      </List>
    )}
  </Section>
)
