/*
 * Picks one initiative's tasks out of the work items and shows them with their progress, status
 * and blockers. The same filtered list feeds both the count in the note and the rows, so the two
 * agree.
 */
import { Link } from 'react-router'
import { LoadingIndicator } from '../../../components/LoadingIndicator.tsx'
import { useWorkItems } from '../../../data/work-items.data.ts'
import { workBlockers, workLabel } from '../../../data/work-items.model.ts'
import { WorkStatusIcon } from '../../product/embed.ts'
import styles from './closing.module.css'
import { SidePanel } from './SidePanel.tsx'

/** The tasks of one initiative. */
export function InitiativeWork({ missionId }: { missionId: string }) {
  const { records, isPending, error } = useWorkItems()
  // Goals and archived items of the same initiative are left out, and so don't count as open work
  // either.
  const tasks = records.filter(
    ({ document }) => document.missionId === missionId && !document.goal && !document.archived,
  )
  const done = tasks.filter(({ document }) => document.status === 'done').length
  // The list stays beside the loading and failure notes, so tasks already in `records` remain
  // visible.
  return (
    <SidePanel
      title="Tasks"
      label="Initiative tasks"
      note={tasks.length > 0 ? `${done} of ${tasks.length} tasks completed` : 'No tasks linked yet'}
      link={{ to: `/product/new?missionId=${encodeURIComponent(missionId)}&kind=task`, label: '+ Add task' }}
    >
      {isPending && <LoadingIndicator compact label="Loading tasks…" />}
      {error && (
        <p role="alert" className={styles.failure}>
          Tasks could not be loaded.
        </p>
      )}
      <ul className={styles.tasks}>
        {tasks.map(task => {
          const { title, status } = task.document
          // This gets all records, not just `tasks`, since a dependency may lie outside the list
          // shown here.
          const blockers = workBlockers(task, records)
          // `undefined` leaves `data-done` off; React would write false as the text "false", which
          // a selector for the bare attribute still matches.
          return (
            <li key={task.id}>
              <Link to={`/product/${encodeURIComponent(task.id)}`} data-done={status === 'done' || undefined}>
                <WorkStatusIcon status={status} named={false} />
                <span className={styles.task}>
                  <span>{title || 'Untitled task'}</span>
                  {blockers.length > 0 && <small>Blocked by {blockers.join(', ')}</small>}
                </span>
                <span className={styles.label}>{workLabel(status)}</span>
              </Link>
            </li>
          )
        })}
      </ul>
    </SidePanel>
  )
}
