import { Settings } from 'lucide-react'
import { Link, useParams } from 'react-router'
import { IconLink } from '../../components/Button.tsx'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { MarkdownLite } from '../../components/markdown/Markdown.tsx'
import { PageTitle } from '../../components/PageTitle.tsx'
import { Empty, Failed } from '../../components/ReadState.tsx'
import { Section } from '../../components/Section.tsx'
import { useAutomations } from '../../data/automations.data.ts'
import { cadenceOf } from '../../data/automations.model.ts'
import { formatDateTime } from '../../lib/dates.ts'
import styles from './Brief.module.css'
import { useBrief, useBriefs } from './brief.data.ts'
import { FirstBriefTimes } from './FirstBriefTimes.tsx'

export function Brief() {
  const { briefId } = useParams()
  const { brief, loading, error, retry } = useBrief(briefId)
  const cadence = brief?.cadence ?? 'daily'
  const agents = useAutomations().data?.automations ?? []
  const agent = agents.find(({ config }) => cadenceOf(config) === cadence)
  return (
    <div className={styles.screen}>
      <PageTitle
        title={cadence === 'weekly' ? 'Weekly brief' : 'Brief'}
        sub={brief && formatDateTime(brief.at)}
        right={
          agent && (
            <IconLink label="Brief settings" to={`/automations/${agent.id}`}>
              <Settings />
            </IconLink>
          )
        }
      />
      <div className={styles.columns}>
        <article className={styles.text}>
          {loading ? (
            <LoadingIndicator compact label="Loading your brief…" />
          ) : error ? (
            <Failed error="The brief couldn’t be loaded." retry={retry} />
          ) : brief ? (
            <MarkdownLite md={brief.text} />
          ) : briefId ? (
            <Empty action={<Link to="/brief">Latest brief</Link>}>This brief no longer exists.</Empty>
          ) : (
            <Empty>
              <span>No brief yet. The first one arrives at your scheduled time.</span>{' '}
              <FirstBriefTimes agents={agents} />
            </Empty>
          )}
        </article>
        <EarlierBriefs shown={brief?.id} />
      </div>
    </div>
  )
}

function EarlierBriefs({ shown }: { shown: string | undefined }) {
  const { briefs, error } = useBriefs()
  if (error) return <p>Earlier briefs couldn’t be loaded.</p>
  const others = briefs.filter(({ id }) => id !== shown)
  if (!others.length) return null
  return (
    <Section label="Previous briefs">
      <ul>
        {others.map(({ id, at, cadence }) => (
          <li key={id}>
            <Link to={`/brief/${id}`} className={styles.earlier}>
              {cadence === 'weekly' && 'Weekly · '}
              {formatDateTime(at)}
            </Link>
          </li>
        ))}
      </ul>
    </Section>
  )
}
