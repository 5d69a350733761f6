import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { List } from '../../components/list/List.tsx'
import { ListRow } from '../../components/list/ListRow.tsx'
import { Section } from '../../components/Section.tsx'
import { useAutomations } from '../../data/automations.data.ts'
import { formatDateTime } from '../../lib/dates.ts'
import { FirstBriefTimes } from '../brief/embed.ts'
import styles from './Cic.module.css'

const runRoute = (runId: string) => `/automations/runs/${encodeURIComponent(runId)}`

/** The latest brief and the latest result of the company's agents. */
export function CicAutomationBrief() {
  const { data, loading, error } = useAutomations()
  if (loading) return null
  if (error || !data)
    return (
      <Updates>
        <p className={styles.none}>The latest agent update couldn’t be loaded.</p>
      </Updates>
    )
  const { latestBrief: brief, latestReport: report, supportReviews } = data
  return (
    <>
      <Updates>
        {(brief || report) && (
          <List lines="wrapped">
            {brief && (
              <ListRow
                to="/brief"
                title="Your brief"
                detail={brief.summary}
                cells={[formatDateTime(brief.at)]}
              />
            )}
            {report && (
              <ListRow
                to={runRoute(report.runId)}
                title={report.title}
                detail={report.summary}
                cells={[formatDateTime(report.finishedAt)]}
              />
            )}
          </List>
        )}
        {!brief && (
          <p className={styles.none}>
            <span>Your first brief arrives at your scheduled time.</span>{' '}
            <FirstBriefTimes agents={data.automations} />
          </p>
        )}
        {!report && (
          <p className={styles.none}>
            No agent results yet.{' '}
            <Link to="/automations" className={styles.all}>
              Create an agent
            </Link>
          </p>
        )}
      </Updates>
      {supportReviews.length > 0 && (
        <Section label="Support to review">
          <List lines="wrapped">
            {supportReviews.map(({ runId, title, summary }) => (
              <ListRow key={runId} to={runRoute(runId)} title={title} detail={summary} />
            ))}
          </List>
        </Section>
      )}
    </>
  )
}

const Updates = ({ children }: { children: ReactNode }) => (
  <Section
    label="Agent updates"
    right={
      <Link to="/automations" className={styles.all}>
        Automations
      </Link>
    }
  >
    {children}
  </Section>
)
