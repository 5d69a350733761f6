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
import { StartDiscussion, useBeginning } from './StartDiscussion.tsx'

const VIEWS = [
  { value: 'active', label: 'Active' },
  { value: 'closed', label: 'Closed' },
] as const
type View = (typeof VIEWS)[number]['value']

/** Open-ended talks about the company. Nothing begun in one workspace carries over to the next. */
export const Discussions = () => <DiscussionList key={useWorkspace()?.workspaceSlug} />

function DiscussionList() {
  // The address holds whether the form is open, so the menu's command also opens it from here.
  const [query, setQuery] = useSearchParams()
  const starting = query.get('new') === '1'
  const showForm = (open: boolean) => setQuery(open ? { new: '1' } : {}, { replace: true })
  const { change } = useBeginning()
  return (
    <div className={styles.screen}>
      <PageTitle
        title="Discussions"
        right={
          <>
            <Button
              onClick={() => {
                change({ agreements: true, name: 'Working agreements' })
                showForm(true)
              }}
            >
              Working agreements
            </Button>
            <Button
              variant={starting ? 'secondary' : 'primary'}
              aria-expanded={starting}
              onClick={() => {
                change({ agreements: false })
                showForm(!starting)
              }}
            >
              <Plus aria-hidden="true" />
              New discussion
            </Button>
          </>
        }
      />
      {starting && <StartDiscussion />}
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
