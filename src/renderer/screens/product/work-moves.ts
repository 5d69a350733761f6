import type { WorkItem } from '@quorvane/api-server'
import { useNavigate } from 'react-router'
import { useCarriedMoves } from '../../components/board/carried-moves.ts'
import { useWorkActions } from '../../data/work-items.data.ts'
import type { WorkStatus } from '../../data/work-items.model.ts'

export function useWorkMoves() {
  const { save, error } = useWorkActions()
  const navigate = useNavigate()
  const { shownPlace, carryTo } = useCarriedMoves<WorkItem, WorkStatus>({
    idOf: item => item.id,
    placeOf: item => item.document.status,
    revisionOf: item => item.document.revision,
    save: ({ id, document }, status) =>
      save({ recordId: id, expectedRevision: document.revision, document: { ...document, status } }),
  })
  return {
    error,
    statusOf: shownPlace,
    move(item: WorkItem, status: WorkStatus) {
      // What was delivered is asked for in the editor.
      if (status === 'done' && !item.document.completionSummary.trim())
        return navigate(`/product/${encodeURIComponent(item.id)}?status=done`)
      carryTo(item, status)
    },
  }
}
