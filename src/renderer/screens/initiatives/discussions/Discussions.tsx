import { Plus } from 'lucide-react'
import { useState } from 'react'
import { useSearchParams } from 'react-router'
import { Button } from '../../../components/Button.tsx'
import { LoadingIndicator } from '../../../components/LoadingIndicator.tsx'
import { List } from '../../../components/list/List.tsx'
import { PageTitle } from '../../../components/PageTitle.tsx'
import { Empty, Failed } from '../../../components/ReadState.tsx'
import { Tabs } from '../../../components/Tabs.tsx'
import { useWorkspace } from '../../../lib/workspace.tsx'
import { DiscussionRow } from './DiscussionRow.tsx'
import { useWorkspaceDiscussions } from './discussions.data.ts'
import styles from './discussions.module.css'
import { StartDiscussion } from './StartDiscussion.tsx'

const VIEWS = [
  { value: 'active', label: 'Active' },
  { value: 'closed', label: 'Closed' },
] as const
type View = (typeof VIEWS)[number]['value']

/** Open-ended talks about the company. Nothing begun in one workspace carries over to the next. */
export const Discussions = () => <DiscussionList key={useWorkspace()?.workspaceSlug} />

function DiscussionList() {
  // The address holds what is begun, so the menu's command also opens the form from here.
  const [query, setQuery] = useSearchParams()
  const begun = query.get('new')
  const begin = (what: '1' | 'agreements' | null) => setQuery(what ? { new: what } : {}, { replace: true })
  return (
    <div className={styles.screen}>
      <PageTitle
        title="Discussions"
        right={
          <>
            <Button onClick={() => begin('agreements')}>Working agreements</Button>
            <Button
              variant={begun ? 'secondary' : 'primary'}
              aria-expanded={Boolean(begun)}
              onClick={() => begin(begun ? null : '1')}
            >
              <Plus aria-hidden="true" />
              New discussion
            </Button>
          </>
        }
      />
      {begun && <StartDiscussion agreements={begun === 'agreements'} onClearTemplate={() => begin('1')} />}
      <Pages />
    </div>
  )
}

function Pages() {
  const [view, setView] = useState<View>('active')
  const [cursor, setCursor] = useState<string | null>(null)
  const { items, nextCursor, loading, error, retry } = useWorkspaceDiscussions({
    archived: view === 'closed',
    cursor,
  })
  return (
    <>
      <Tabs
        look="switch"
        label="Discussion view"
        tabs={VIEWS}
        value={view}
        onChange={next => {
          setView(next)
          setCursor(null)
        }}
      />
      <div className={styles.page}>
        {loading ? (
          <LoadingIndicator label="Loading discussions…" />
        ) : error ? (
          <Failed error={error} retry={retry} />
        ) : items.length === 0 ? (
          <Empty title={`No ${view} discussions.`}>
            {view === 'active' && 'Think a question through with an agent that knows the company.'}
          </Empty>
        ) : (
          <List label="Discussions" lines="two">
            {items.map(row => (
              <DiscussionRow key={row.id} row={row} />
            ))}
          </List>
        )}
        {(cursor || nextCursor) && (
          <footer className={styles.paging}>
            {cursor && <Button onClick={() => setCursor(null)}>Newest discussions</Button>}
            {nextCursor && <Button onClick={() => setCursor(nextCursor)}>Older discussions</Button>}
          </footer>
        )}
      </div>
    </>
  )
}
