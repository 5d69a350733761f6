import type { WorkItem } from '@quorvane/api-server'
import { Board } from '../../components/board/Board.tsx'
import { Failed } from '../../components/ReadState.tsx'
import { type WorkStatus, workBlockers, workLabel } from '../../data/work-items.model.ts'
import styles from './Product.module.css'
import type { WorkViewProps } from './WorkList.tsx'
import { BlockedBy, KindMark, PriorityMark, titleOf } from './WorkMarks.tsx'
import { WorkStatusIcon } from './WorkStatusIcon.tsx'
import { useWorkMoves } from './work-moves.ts'

/** One column a status. Subtasks stay with what they are a part of. */
export function WorkBoard({ tree, all, statuses }: WorkViewProps) {
  const { move, statusOf, error } = useWorkMoves()
  const card = (item: WorkItem) => (
    <>
      <span className={styles.cardTitle}>
        <WorkStatusIcon status={statusOf(item)} />
        <b>{titleOf(item)}</b>
      </span>
      <span className={styles.cardMarks}>
        <KindMark item={item} />
        <PriorityMark item={item} />
        <BlockedBy titles={workBlockers(item, all)} />
        {tree.progress(item.id)}
        <span>{workLabel(item.document.capability)}</span>
      </span>
    </>
  )
  return (
    <div className={styles.board}>
      {error && <Failed error={error} />}
      <Board
        label="Work by status"
        columns={statuses.map(status => ({
          id: status,
          title: workLabel(status),
          lead: <WorkStatusIcon status={status} named={false} />,
          items: tree.roots.filter(item => statusOf(item) === status),
        }))}
        itemId={item => item.id}
        to={item => `/product/${encodeURIComponent(item.id)}`}
        card={card}
        onMove={(item, status) => move(item, status as WorkStatus)}
      />
    </div>
  )
}
