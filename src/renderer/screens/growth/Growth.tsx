import { dayIn, weekStartOf } from '@quorvane/operating-contracts'
import { Plus } from 'lucide-react'
import type { ComponentType } from 'react'
import { useNavigate, useSearchParams } from 'react-router'
import { LinkButton } from '../../components/Button.tsx'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { PageTitle } from '../../components/PageTitle.tsx'
import { Failed } from '../../components/ReadState.tsx'
import { Tabs } from '../../components/Tabs.tsx'
import { SessionComposer } from '../../conversation/start/SessionComposer.tsx'
import { useInbox } from '../../data/inbox.data.ts'
import { useMissionActions } from '../../data/initiatives.data.ts'
import { useSocialAccounts, useSocialPostActions, useSocialPosts } from '../../data/social.data.ts'
import { useWorkspaceSettings } from '../../data/workspace-settings.data.ts'
import { deviceZone } from '../../lib/dates.ts'
import { useWorkspace } from '../../lib/workspace.tsx'
import { GrowthAds } from './ads/GrowthAds.tsx'
import { GrowthCalendar } from './GrowthCalendar.tsx'
import { GrowthMissions } from './GrowthMissions.tsx'
import { GrowthToday } from './GrowthToday.tsx'
import { GROWTH_TABS, type GrowthTab, growthTab, growthToday } from './growth.model.ts'
import styles from './growth.module.css'
import { GrowthInbox } from './inbox/GrowthInbox.tsx'
import { inboxShown } from './inbox/inbox.model.ts'
import { GrowthPrograms } from './programs/GrowthPrograms.tsx'
import { GrowthResults } from './results/GrowthResults.tsx'

const TAB_LABELS = {
  today: 'Today',
  calendar: 'Calendar',
  inbox: 'Inbox',
  ads: 'Ads',
  results: 'Results',
  programs: 'Programs',
}
/** They read for themselves; the other two show the company's posts. */
const OWN_VIEWS: Partial<Record<GrowthTab, ComponentType>> = {
  inbox: GrowthInbox,
  ads: GrowthAds,
  results: GrowthResults,
  programs: GrowthPrograms,
}
const DAY = /^\d{4}-\d{2}-\d{2}$/

/** The founder's daily place for what the company says in public. */
export function Growth() {
  const [query, setQuery] = useSearchParams()
  const tab = growthTab(query.get('tab'))
  const OwnView = OWN_VIEWS[tab]
  const { posts, timezone, loading, error, retry } = useSocialPosts()
  const { state: accounts } = useSocialAccounts()
  const actions = useSocialPostActions()
  const inbox = useInbox(tab === 'today' || tab === 'inbox')
  const waiting =
    tab === 'inbox' ? inboxShown(inbox.items, query).filter(item => item.waiting).length : inbox.waiting
  const workspaceId = useWorkspace()?.workspaceId

  const now = Date.now()
  const zone = timezone ?? deviceZone()
  const today = dayIn(new Date(now), zone)
  const todays = growthToday(posts, accounts, now)
  const week = query.get('week') ?? ''
  const show = (name: string, value: string | null) =>
    setQuery(
      known => {
        if (value === null) known.delete(name)
        else known.set(name, value)
        return known
      },
      { replace: true },
    )
  return (
    <div className={styles.screen}>
      <div className={styles.page}>
        <PageTitle
          title="Growth"
          right={
            <>
              <LinkButton to="/assets">Assets</LinkButton>
              <LinkButton to="/settings/integrations">Connections</LinkButton>
              <LinkButton to={tab === 'ads' ? '/growth/ads/new' : '/growth/posts/new'} variant="primary">
                <Plus aria-hidden="true" />
                {tab === 'ads' ? 'New ad' : 'New post'}
              </LinkButton>
            </>
          }
        />
        <Tabs
          label="Growth views"
          value={tab}
          tabs={GROWTH_TABS.map(value => ({
            value,
            label: TAB_LABELS[value],
            count: value === 'today' ? todays.approve.length : value === 'inbox' ? waiting : 0,
          }))}
          onChange={next => show('tab', next === 'today' ? null : next)}
        />
        {OwnView && <OwnView />}
        {!OwnView && loading && <LoadingIndicator label="Loading posts…" />}
        {!OwnView && error && <Failed error={error} retry={retry} />}
        {tab === 'calendar' && (
          <GrowthCalendar
            posts={posts}
            firstDay={DAY.test(week) ? week : weekStartOf(today)}
            timezone={zone}
            today={today}
            onMove={day => show('week', day)}
          />
        )}
        {tab === 'today' && (
          <>
            {!loading && (
              <GrowthToday
                today={todays}
                isConnected={accounts?.connected}
                isEmpty={!error && posts.length === 0}
                actions={actions}
                timezone={zone}
              />
            )}
            <GrowthMissions />
          </>
        )}
      </div>
      {tab === 'today' && (
        <section aria-label="New Growth conversation" className={styles.foot}>
          <Conversation key={workspaceId} />
        </section>
      )}
    </div>
  )
}

function Conversation() {
  const navigate = useNavigate()
  const { data: settings } = useWorkspaceSettings()
  const { start, starting, pickDirectory } = useMissionActions()
  return (
    <SessionComposer
      kind="growth"
      workingDirectories={settings?.workingDirectories ?? []}
      onPickDirectory={pickDirectory}
      starting={starting}
      onStart={async ({ objective, ...selection }, isCurrent) => {
        const id = await start(objective, { ...selection, surface: 'growth' })
        if (!id) throw new Error('Select a workspace before starting a conversation.')
        if (isCurrent()) navigate(`/initiatives/${id}`)
      }}
    />
  )
}
