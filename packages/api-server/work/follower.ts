// What lies below a task goes where the task goes.
import type { WorkDocument } from '@quorvane/operating-contracts'
import type { Follower, Happenings } from '../happenings/happening.ts'
import type { Store, Touch } from '../store/store.ts'
import { documentOf, isDropped, type WorkRow, writeWorkRow } from './work-rows.ts'

type Changed = Happenings['task']['dropped']

const below = (store: Store, { id, before }: Changed) =>
  store
    .all<WorkRow>('SELECT * FROM work_items WHERE parent_id = ? ORDER BY rowid', id)
    // One that belongs to another initiative is none of this task's.
    .filter(row => row.mission_id === before.missionId)

interface Change {
  fields: Partial<WorkDocument>
  droppedFrom?: WorkRow['dropped_from']
}

function change(store: Store, touch: Touch, { by }: Changed, row: WorkRow, { fields, droppedFrom }: Change) {
  const earlier = documentOf(row)
  const document = { ...earlier, ...fields, revision: earlier.revision + 1 }
  writeWorkRow(store, touch, { id: row.id, workspaceId: row.workspace_id, document, by, droppedFrom })
}

export const workFollower = {
  task: {
    dropped(store, touch, task) {
      const { archived, status } = task.after
      for (const row of below(store, task)) {
        const own = documentOf(row)
        if (isDropped(own) || (own.status === 'done' && !archived)) continue
        const isOver = status === 'cancelled' && own.status !== 'done'
        const fields = { archived, ...(isOver && { status }) }
        change(store, touch, task, row, { fields, droppedFrom: own.status })
      }
    },
    wantedAgain(store, touch, task) {
      for (const row of below(store, task))
        if (row.dropped_from)
          change(store, touch, task, row, { fields: { archived: false, status: row.dropped_from } })
    },
    moved(store, touch, task) {
      const { missionId } = task.after
      for (const row of below(store, task))
        if (!row.locked)
          change(store, touch, task, row, { fields: { missionId }, droppedFrom: row.dropped_from })
    },
    added: 'stays',
    reworded: 'stays',
    done: 'stays',
    placed: 'stays',
    handedOver: 'stays',
    handedBack: 'stays',
  },
} satisfies Follower
