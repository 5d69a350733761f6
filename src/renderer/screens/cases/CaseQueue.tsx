import { NotebookText, RefreshCw } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import { Link, useLocation } from 'react-router'
import { Button, IconButton, LinkButton } from '../../components/Button.tsx'
import { SearchField } from '../../components/FilterBar.tsx'
import { PageTitle } from '../../components/PageTitle.tsx'
import { Empty, Failed } from '../../components/ReadState.tsx'
import { Skeleton } from '../../components/Skeleton.tsx'
import { StudioSelect } from '../../components/StudioSelect.tsx'
import { Tabs } from '../../components/Tabs.tsx'
import { useCxConnection, useCxInbox } from '../../data/cases.data.ts'
import { readStored, writeStored } from '../../lib/stored.ts'
import { CaseList } from './CaseList.tsx'
import { ImportStrip } from './ImportStrip.tsx'
import { type CxImport, useCxImport } from './import.data.ts'
import styles from './queue.module.css'

const VIEWS = [
  { value: 'needs_me', label: 'Needs attention', counted: 'need attention' },
  { value: 'open', label: 'Open', counted: 'open' },
  { value: 'resolved', label: 'Closed', counted: 'closed' },
] as const
type View = (typeof VIEWS)[number]['value']

/** Where a search may find what this view doesn't hold; what needs attention is open, too. */
const ELSEWHERE: Record<View, View[]> = {
  needs_me: ['open', 'resolved'],
  open: ['resolved'],
  resolved: ['open'],
}

const SEARCH_WAIT = 250
const ORDERS = [
  { value: 'newest', label: 'Newest first' },
  { value: 'oldest', label: 'Oldest first' },
]

function useCaseView(workspaceId: string | null) {
  const key = workspaceId && `qv:cx-inbox-view:${workspaceId}`
  // A link may lead to those that it counts.
  const { state } = useLocation()
  const [view, setView] = useState<View>(() => {
    const wanted = (state as { view?: string } | null)?.view ?? (key && readStored(key))
    return wanted === 'needs_me' || wanted === 'resolved' ? wanted : 'open'
  })
  return [
    view,
    (next: View) => {
      setView(next)
      if (key) writeStored(key, next)
    },
  ] as const
}

/** What is searched for once the founder pauses. */
function useSearch() {
  const [search, setSearch] = useState('')
  const [applied, setApplied] = useState('')
  const asked = search.trim()
  useEffect(() => {
    if (asked === applied) return
    const timer = setTimeout(() => setApplied(asked), SEARCH_WAIT)
    return () => clearTimeout(timer)
  }, [asked, applied])
  return { search, setSearch, applied }
}

interface Props {
  workspaceId: string | null
  openId: string | null
  onOpen(id: string): void
}

export function CaseQueue({ workspaceId, openId, onOpen }: Props) {
  const [view, setView] = useCaseView(workspaceId)
  const { search, setSearch, applied } = useSearch()
  const [topic, setTopic] = useState('')
  const [order, setOrder] = useState<'newest' | 'oldest'>('newest')
  const inbox = useCxInbox({ filter: view, topic, search: applied, order })
  const { connection, items, total, topics } = inbox
  const { data: mailbox } = useCxConnection('gmail')
  // The company's other source counts too, where customers write to both.
  const other = mailbox && !mailbox.sync.paused && mailbox.id !== connection?.id ? mailbox : null
  const load = useCxImport(
    [connection, other?.status === 'Active' ? other : null].flatMap(source => source?.id ?? []),
  )
  const readError = inbox.error ?? inbox.connectionError
  const error =
    readError ?? ([connection, other].flatMap(source => source?.sync.lastError ?? []).join(' ') || null)
  function retry() {
    // What the source refused was said by an earlier import: only another one can tell whether it still does.
    if (!readError) void load.start()
    return inbox.retry()
  }
  return (
    <>
      <div className={styles.head}>
        <PageTitle
          title="Cases"
          // Nobody knows how many there are when they could not be read.
          sub={
            (!inbox.error || items.length > 0) &&
            `${total} ${VIEWS.find(({ value }) => value === view)!.counted}`
          }
          right={<QueueActions inbox={inbox} load={load} />}
        />
        <ImportStrip load={load} />
        <Tabs label="Case views" look="switch" tabs={VIEWS} value={view} onChange={setView} />
        <SearchField
          label="Search cases"
          placeholder="Search cases…"
          maxLength={200}
          value={search}
          onChange={setSearch}
        />
        <div className={styles.selects}>
          <StudioSelect
            ariaLabel="Topic"
            value={topic}
            options={[
              { value: '', label: 'All topics' },
              ...topics.map(value => ({ value, label: value.replaceAll('_', ' ') })),
            ]}
            onChange={setTopic}
          />
          <StudioSelect
            ariaLabel="Sort cases"
            value={order}
            options={ORDERS}
            onChange={next => setOrder(next as typeof order)}
          />
        </div>
        {error && <Failed error={error} retry={retry} retryLabel="Retry loading cases" />}
      </div>
      <section data-scrolls="" aria-label="Case list" tabIndex={-1} className={styles.scrolls}>
        {inbox.loading || inbox.connectionLoading ? (
          <Skeleton label="Loading cases…" />
        ) : (
          <>
            <Hints inbox={inbox} isImporting={load.busy} isSearched={Boolean(applied)}>
              {ELSEWHERE[view].map(other => (
                <FoundIn
                  key={other}
                  view={other}
                  asked={{ topic, search: applied, order }}
                  onView={setView}
                />
              ))}
            </Hints>
            {items.length > 0 && (
              <>
                <CaseList items={items} activeId={openId} onOpen={onOpen} />
                <footer className={styles.more}>
                  {items.length} of {total}
                  {inbox.hasMore && (
                    <Button
                      size="small"
                      busy={inbox.loadingMore}
                      busyLabel="Loading…"
                      onClick={inbox.loadMore}
                    >
                      Load more
                    </Button>
                  )}
                </footer>
              </>
            )}
          </>
        )}
      </section>
    </>
  )
}

type Inbox = ReturnType<typeof useCxInbox>

function QueueActions({ inbox: { connection, connectionLoading }, load }: { inbox: Inbox; load: CxImport }) {
  const isActive = connection?.status === 'Active'
  const hint = load.busy
    ? 'Refreshing…'
    : load.phase === 'stopped' || load.phase === 'failed'
      ? 'Resume refresh'
      : 'Refresh cases'
  return (
    <>
      {connection && !isActive && (
        <LinkButton size="small" to="/settings/integrations">
          Source disconnected
        </LinkButton>
      )}
      {connection && (
        <IconButton
          label="Refresh cases"
          data-tooltip={hint}
          disabled={load.busy || !load.canStart || connectionLoading || !isActive}
          data-turning={load.busy || undefined}
          className={styles.refresh}
          onClick={load.start}
        >
          <RefreshCw aria-hidden="true" />
        </IconButton>
      )}
      <Link to="/operations/notes" aria-label="CX notes" data-tooltip="CX notes" className="icon-btn">
        <NotebookText size={16} aria-hidden="true" />
      </Link>
    </>
  )
}

interface FoundInProps {
  view: View
  asked: Omit<Parameters<typeof useCxInbox>[0], 'filter'>
  onView(view: View): void
}

/** Leads to another view's matches, if there are any. */
function FoundIn({ view, asked, onView }: FoundInProps) {
  const { total } = useCxInbox({ ...asked, filter: view })
  return (
    total > 0 && (
      <Button size="small" onClick={() => onView(view)}>
        Show {total} {VIEWS.find(({ value }) => value === view)!.counted}
      </Button>
    )
  )
}

interface HintsProps {
  inbox: Inbox
  isImporting: boolean
  isSearched: boolean
  /** What the search finds elsewhere. */
  children: ReactNode
}

/** What stands where cases are missing, each with the next step. */
function Hints({ inbox, isImporting, isSearched, children }: HintsProps) {
  const { connection, connectionError, error, items } = inbox
  return (
    <>
      {!connection && !connectionError && (
        <Empty
          action={
            <>
              <LinkButton size="small" to="/settings/integrations?open=company-mcp">
                Connect support
              </LinkButton>
              <LinkButton size="small" to="/settings/integrations?open=gmail">
                Use your mailbox
              </LinkButton>
            </>
          }
        >
          Connect a support source to bring customer conversations here.
        </Empty>
      )}
      {connection?.sync.initialScanDone === false && !isImporting && (
        <Empty>Refresh to import the full backlog of cases.</Empty>
      )}
      {connection && !error && items.length === 0 && (
        <Empty action={isSearched && children}>
          {isSearched ? 'No cases match your search.' : 'No cases in this view.'}
        </Empty>
      )}
    </>
  )
}
