import { Plus, Settings2 } from 'lucide-react'
import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react'
import { Link, useSearchParams } from 'react-router'
import { Button, LinkButton } from '../../components/Button.tsx'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { PageTitle } from '../../components/PageTitle.tsx'
import { Failed } from '../../components/ReadState.tsx'
import { Tabs } from '../../components/Tabs.tsx'
import { useSales, useSalesActions } from '../../data/sales.data.ts'
import { useWorkspace } from '../../lib/workspace.tsx'
import { LeadDrawer } from './LeadDrawer.tsx'
import { LeadFilterBar } from './LeadFilterBar.tsx'
import type { LeadViewProps } from './lead-view.ts'
import { MailNotice } from './MailNotice.tsx'
import styles from './Sales.module.css'
import { SalesAudiences } from './SalesAudiences.tsx'
import { SalesBoard } from './SalesBoard.tsx'
import { SalesInsights } from './SalesInsights.tsx'
import { SalesLeads } from './SalesLeads.tsx'
import { SalesToday } from './SalesToday.tsx'
import { scoreboard } from './sales-figures.ts'
import { useSalesFocus } from './sales-focus.ts'
import {
  audiencesInFocus,
  filterLeads,
  salesCategories,
  settleFocus,
  todayOrder,
  todaySections,
} from './sales-view.ts'

const TABS = [
  { value: 'today', label: 'Today' },
  { value: 'board', label: 'Board' },
  { value: 'leads', label: 'Leads' },
  { value: 'insights', label: 'Insights' },
  { value: 'audiences', label: 'Audiences' },
] as const

export function SalesIndex() {
  const { data, loading, retry } = useSales()
  const actions = useSalesActions()
  const [query, setQuery] = useSearchParams()
  const [storedFocus, setFocus] = useSalesFocus(useWorkspace()?.workspaceId)
  const [order, setOrder] = useState<readonly string[]>([])
  const [news, setNews] = useState<string | null>(null)

  const canSync = data?.emailCapability.syncAvailable ?? false
  const sync = () => void actions.syncReplies().catch(() => {})
  const syncOnce = useEffectEvent(sync)
  const hasSynced = useRef(false)
  useEffect(() => {
    if (!canSync || hasSynced.current) return
    hasSynced.current = true
    syncOnce()
  }, [canSync])

  const change = (values: Record<string, string | null>, news: string | null = null) => {
    setNews(news)
    setQuery(
      now => {
        const next = new URLSearchParams(now)
        for (const [name, value] of Object.entries(values))
          if (value) next.set(name, value)
          else next.delete(name)
        return next
      },
      { replace: true },
    )
  }

  if (!data)
    return (
      <Page>
        <PageTitle title="Sales Studio" />
        {loading ? (
          <LoadingIndicator label="Loading Sales Studio…" />
        ) : (
          <Failed error="Sales could not be loaded." retry={retry} />
        )}
      </Page>
    )

  const { today, audiences } = data
  const pipeline = data.pipeline.document
  const tab = TABS.find(({ value }) => value === query.get('tab'))?.value ?? 'today'
  const categories = salesCategories(audiences)
  const focus = settleFocus(categories, storedFocus)
  const focused = audiencesInFocus(audiences, focus)
  const audienceIds = focus.category ? new Set(focused.map(({ id }) => id)) : null
  const leads = filterLeads(data.leads, {
    audienceIds,
    audienceId: query.get('audience'),
    source: query.get('source'),
    fields: Object.fromEntries(
      pipeline.fields.filter(({ type }) => type === 'text').map(({ id }) => [id, query.get(`f.${id}`) ?? '']),
    ),
  })
  const sections = todaySections(leads, pipeline, today)
  const figures = scoreboard(leads, pipeline, today)

  const open = data.leads.find(({ id, archived }) => id === query.get('lead') && !archived)
  const steps = (order.length ? order : tab === 'today' ? todayOrder(sections) : []).filter(id =>
    data.leads.some(lead => lead.id === id),
  )
  const index = open ? steps.indexOf(open.id) : -1
  const view: LeadViewProps = {
    leads,
    pipeline,
    today,
    openId: open?.id ?? null,
    onOpen(lead, shown) {
      setOrder(shown)
      change({ lead })
    },
  }
  const views: Record<typeof tab, () => ReactNode> = {
    today: () => (
      <SalesToday
        {...view}
        audiences={audiences}
        showAudience={!query.get('audience') && focused.length > 1}
        moving={actions.moving}
        onMove={actions.move}
      />
    ),
    board: () => <SalesBoard {...view} audiences={audiences} onMove={actions.move} />,
    leads: () => <SalesLeads {...view} audiences={audiences} />,
    insights: () => <SalesInsights {...view} audiences={audiences} />,
    audiences: () => <SalesAudiences audiences={focused} leads={data.leads} />,
  }

  return (
    <Page
      news={news}
      beside={
        open && (
          <LeadDrawer
            key={open.id}
            lead={open}
            pipeline={pipeline}
            audiences={audiences}
            today={today}
            position={index === -1 ? null : { index, total: steps.length }}
            onStep={by => steps[index + by] && change({ lead: steps[index + by]! })}
            onAdvance={news => change({ lead: index === -1 ? null : (steps[index + 1] ?? null) }, news)}
            onClose={() => change({ lead: null })}
          />
        )
      }
    >
      <PageTitle
        title="Sales Studio"
        right={
          <>
            <Button disabled={!canSync} busy={actions.syncing} busyLabel="Syncing…" onClick={sync}>
              Sync replies
            </Button>
            <Link
              to="/sales/pipeline"
              aria-label="Pipeline settings"
              data-tooltip="Pipeline settings"
              className={styles.iconLink}
            >
              <Settings2 size={16} aria-hidden="true" />
            </Link>
            <LinkButton variant="primary" to="/sales/new?kind=lead">
              <Plus aria-hidden="true" />
              New lead
            </LinkButton>
          </>
        }
      />
      <MailNotice
        mailbox={data.emailCapability}
        failure={actions.syncing ? null : actions.syncError}
        onRetry={sync}
      />
      {actions.error && <Failed error={actions.error} />}
      <LeadFilterBar
        leads={filterLeads(data.leads, { audienceIds })}
        pipeline={pipeline}
        audiences={focused}
        categories={categories}
        focus={focus}
        onFocus={next => {
          setFocus(next)
          change({ audience: null })
        }}
        chosen={name => query.get(name) ?? ''}
        onChange={(name, value) => change({ [name]: value })}
      />
      <Scoreboard figures={figures} />
      <Tabs
        label="Sales views"
        tabs={TABS.map(one => (one.value === 'today' ? { ...one, count: figures.due } : one))}
        value={tab}
        onChange={next => {
          setOrder([])
          change({ tab: next === 'today' ? null : next })
        }}
      />
      <div className={styles.view}>{views[tab]()}</div>
    </Page>
  )
}

/** The drawer lies over what scrolls, and stays. */
const Page = (props: { beside?: ReactNode; news?: string | null; children: ReactNode }) => (
  <div className={styles.place}>
    <div className={styles.page}>{props.children}</div>
    <p role="status" className={styles.news}>
      {props.news}
    </p>
    {props.beside}
  </div>
)

const Scoreboard = ({ figures }: { figures: ReturnType<typeof scoreboard> }) => (
  <section aria-label="Sales summary">
    <dl className={styles.score}>
      {(
        [
          ['Leads', figures.leads],
          ['Contacted', figures.contacted],
          ['Reply rate', figures.replyRate],
          ['Won', figures.won],
          ['Due', figures.due],
        ] as const
      ).map(([label, value]) => (
        <div key={label}>
          <dt>{label}</dt>
          <dd>{value}</dd>
        </div>
      ))}
    </dl>
  </section>
)
