/*
 * Shows the board of initiatives in two views, active and closed, with the view kept in the query
 * string so that a link or a reload brings it back. Initiatives settles failure, loading and an
 * empty board before it asks shownOnBoard for the missions of one view in their order. Rows then
 * draws them, a long list in two steps, and Row makes each a link with its progress and what it
 * waits on.
 */
import { Plus } from 'lucide-react'
import { useDeferredValue } from 'react'
import { Link, Navigate, useSearchParams } from 'react-router'
import { useArrowGroup } from '../../../components/arrow-group.ts'
import { LinkButton } from '../../../components/Button.tsx'
import { Chip } from '../../../components/Chip.tsx'
import { LoadingIndicator } from '../../../components/LoadingIndicator.tsx'
import { PageTitle } from '../../../components/PageTitle.tsx'
import { Empty, Failed } from '../../../components/ReadState.tsx'
import { Tabs } from '../../../components/Tabs.tsx'
import { WorkingPill } from '../../../conversation/status/Working.tsx'
import type { BoardMission } from '../../../data/initiatives.model.ts'
import { useMissionBoard } from '../../../data/mission-board.data.ts'
import { counted } from '../../../lib/counted.ts'
import { needs, purpose, shownOnBoard } from './board-row.ts'
import styles from './Missions.module.css'
import { useRoomAhead } from './room-ahead.ts'

const VIEWS = [
  { value: 'active', label: 'Active' },
  { value: 'closed', label: 'Closed' },
] as const

/** Every initiative, with what each waits on. */
export function Missions() {
  useRoomAhead()
  const [query, setQuery] = useSearchParams()
  // The form takes measurements, so the whole query travels along and intent and metric are not
  // lost. With replace, Back does not return to this address only to be sent on again.
  if (query.has('measurement')) return <Navigate to={`/initiatives/new?${query}`} replace />
  // Any value but "closed" counts as active, so an odd address still shows a board.
  const view = query.get('view') === 'closed' ? 'closed' : 'active'
  return (
    <>
      <PageTitle
        title="Initiatives"
        right={
          <LinkButton variant="primary" to="/initiatives/new">
            <Plus aria-hidden="true" />
            New initiative
          </LinkButton>
        }
      />
      <Initiatives view={view} onView={next => setQuery(next === 'closed' ? { view: next } : {})} />
    </>
  )
}

type View = (typeof VIEWS)[number]['value']

function Initiatives({ view, onView }: { view: View; onView(view: View): void }) {
  const { missions, loading, error, retry } = useMissionBoard()
  if (error) return <Failed error={error} retry={retry} />
  if (loading) return <LoadingIndicator label="Loading initiatives…" />
  // Counts both views together. A board with only closed initiatives passes this check and gets
  // the tabs, with "No active initiatives." below them.
  if (missions.length === 0)
    return (
      <Empty title="No initiatives yet.">
        Say what should happen. An agent plans it with you, carries it out, and asks before anything reaches
        outside.
      </Empty>
    )
  const shown = shownOnBoard(missions, view === 'closed')
  // The key mounts Rows anew for each view, so that a switch to a long view starts again with its
  // first rows.
  return (
    <>
      <Tabs look="switch" label="Initiative view" tabs={VIEWS} value={view} onChange={onView} />
      {shown.length === 0 ? <Empty>No {view} initiatives.</Empty> : <Rows key={view} missions={shown} />}
    </>
  )
}

const FIRST_ROWS = 40

/** The first screenful stands at once; the rest of a long list follows without holding anything up. */
function Rows({ missions }: { missions: BoardMission[] }) {
  const group = useArrowGroup<HTMLUListElement>('down')
  // The second argument counts only on the first render: of 100 missions, 40 are drawn at once,
  // and React then renders all 100 at low priority. Later changes to the list are deferred in the
  // same way, with the old rows standing meanwhile.
  const shown = useDeferredValue(missions, missions.slice(0, FIRST_ROWS))
  return (
    <ul aria-label="Initiatives" className={styles.list} {...group}>
      {shown.map(mission => (
        <li key={mission.id}>
          <Row m={mission} />
        </li>
      ))}
    </ul>
  )
}

function Row({ m }: { m: BoardMission }) {
  const why = purpose(m)
  // A plan with a total of 0 is treated like no plan, so no "0 of 0" and no progress bar without a
  // range appears.
  const tasks = m.taskProgress?.total ? m.taskProgress : null
  return (
    <Link to={`/initiatives/${encodeURIComponent(m.id)}`} data-stop="" tabIndex={-1} className={styles.row}>
      <span className={styles.words}>
        <span className={styles.line}>
          <b title={m.title}>{m.title}</b>
          {why && (
            <span title={why} className={styles.purpose}>
              {why}
            </span>
          )}
        </span>
        <span className={styles.meta}>
          <span>{m.standing}</span>
          {tasks && (
            <span className={styles.tasks}>
              <progress aria-label="Plan tasks done" max={tasks.total} value={tasks.done} />
              {tasks.done} of {counted(tasks.total, 'task')}
            </span>
          )}
          {m.runningBuilds > 0 && <span>{counted(m.runningBuilds, 'Build')} running</span>}
          {m.lastReply && (
            <span title={m.lastReply} className={styles.reply}>
              {m.lastReply}
            </span>
          )}
        </span>
      </span>
      <span className={styles.state}>
        {m.working ? <WorkingPill /> : <span className={styles.activity}>{m.activity}</span>}
        <span className={styles.needs}>
          {needs(m).map(({ label, tone }) => (
            <Chip key={label} tone={tone}>
              {label}
            </Chip>
          ))}
        </span>
      </span>
    </Link>
  )
}
