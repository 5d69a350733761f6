import { useSearchParams } from 'react-router'
import { Button } from '../../components/Button.tsx'
import { Chip } from '../../components/Chip.tsx'
import { List } from '../../components/list/List.tsx'
import { ListRow } from '../../components/list/ListRow.tsx'
import { PageTitle } from '../../components/PageTitle.tsx'
import { Empty, Failed, ReadState } from '../../components/ReadState.tsx'
import { Tabs } from '../../components/Tabs.tsx'
import { RunStatus } from '../../conversation/status/RunStatus.tsx'
import { useBuildActions, useBuildSessionList } from '../../data/builds.data.ts'
import type { BuildRow } from '../../data/builds.model.ts'
import { sessionAgentLabel } from '../../data/session-models.ts'
import styles from './Build.module.css'
import { StartForm } from './StartForm.tsx'

const VIEWS = [
  { value: 'active', label: 'Active' },
  { value: 'completed', label: 'Completed' },
] as const

export function BuildList() {
  const [query, setQuery] = useSearchParams()
  const completed = query.get('view') === 'completed'
  const { sessions, ...state } = useBuildSessionList(completed)
  const { setCompleted, completing, completionError } = useBuildActions()

  const show = (view: string) =>
    setQuery(
      current => {
        const next = new URLSearchParams(current)
        if (view === 'completed') next.set('view', view)
        else next.delete('view')
        return next
      },
      { replace: true },
    )
  const nothing = completed ? (
    'No completed conversations yet.'
  ) : (
    <Empty title="No active conversations.">
      A Build changes the code in one of your folders, and shows you every line before you accept it.
    </Empty>
  )
  return (
    <div className={styles.screen}>
      <div className={styles.page}>
        <PageTitle
          title="Build"
          right={
            <Tabs
              label="Conversation view"
              look="switch"
              tabs={VIEWS}
              value={completed ? 'completed' : 'active'}
              onChange={show}
            />
          }
        />
        {completionError && <Failed error={completionError} />}
        {state.error && sessions.length > 0 && <Failed error={state.error} retry={state.retry} />}
        <ReadState
          {...state}
          empty={sessions.length === 0 && nothing}
          skeleton={{ label: 'Loading conversations…' }}
        >
          <List label={completed ? 'Completed builds' : 'Active builds'} columns="72px 132px" lines="two">
            {sessions.map(session => (
              <BuildListRow
                key={session.id}
                session={session}
                completed={completed}
                completing={completing}
                onComplete={() => setCompleted(session.id, !completed)}
              />
            ))}
          </List>
        </ReadState>
      </div>
      <div className={styles.dock}>
        <StartForm />
      </div>
    </div>
  )
}

function BuildListRow({
  session: { id, title, initiative, workingDirectory, engine, status },
  completed,
  completing,
  onComplete,
}: {
  session: BuildRow
  completed: boolean
  completing: boolean
  onComplete(): void
}) {
  const action = completed ? 'Reopen' : 'Mark complete'
  return (
    <ListRow
      to={`/build/${id}`}
      title={title}
      detail={
        <>
          {initiative && `Initiative · ${initiative.title} · `}
          <code title={workingDirectory ?? undefined}>{workingDirectory ?? 'Local folder'}</code>
        </>
      }
      cells={[
        <Chip key="agent" tone="dim">
          {sessionAgentLabel(engine)}
        </Chip>,
        <RunStatus key="status" status={status} />,
      ]}
      actions={
        <Button
          size="small"
          aria-label={`${action}: ${title}`}
          disabled={completing || status === 'BUILDING'}
          onClick={onComplete}
        >
          {action}
        </Button>
      }
    />
  )
}
