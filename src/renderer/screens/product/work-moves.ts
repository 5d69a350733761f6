import type { WorkItem } from '@quorvane/api-server'
import { useRef, useState } from 'react'
import { useNavigate } from 'react-router'
import { useWorkActions } from '../../data/work-items.data.ts'
import type { WorkStatus } from '../../data/work-items.model.ts'

interface Move {
  status: WorkStatus
  /** Absent while it is being saved. A read of this revision or a later one speaks for itself. */
  revision?: number
}

/** Cards stand where they were put at once; a refused move returns them. */
export function useWorkMoves() {
  const { save, error } = useWorkActions()
  const navigate = useNavigate()
  const [moves, setMoves] = useState<ReadonlyMap<string, Move>>(new Map())
  // Where each card is to go while it is being saved: the last column counts, however many it passes.
  const wanted = useRef(new Map<string, WorkStatus>())
  // The read that follows a save may come after the next move.
  const saved = useRef(new Map<string, WorkItem>())
  const note = (id: string, move: Move | null) =>
    setMoves(now => {
      const next = new Map(now)
      if (move) next.set(id, move)
      else next.delete(id)
      return next
    })

  async function carry(shown: WorkItem) {
    const { id } = shown
    const known = saved.current.get(id)
    let { document } = known && known.document.revision > shown.document.revision ? known : shown
    try {
      for (let to = wanted.current.get(id); to && to !== document.status; to = wanted.current.get(id)) {
        const moved = { ...document, status: to }
        const item = await save({ recordId: id, expectedRevision: document.revision, document: moved })
        saved.current.set(id, item)
        document = item.document
      }
      note(id, { status: document.status, revision: document.revision })
    } catch {
      note(id, null)
    } finally {
      wanted.current.delete(id)
    }
  }

  return {
    error,
    statusOf({ id, document }: WorkItem): WorkStatus {
      const move = moves.get(id)
      return move && document.revision < (move.revision ?? Number.POSITIVE_INFINITY)
        ? move.status
        : document.status
    },
    move(item: WorkItem, status: WorkStatus) {
      // What was delivered is asked for in the editor.
      if (status === 'done' && !item.document.completionSummary.trim())
        return navigate(`/product/${encodeURIComponent(item.id)}?status=done`)
      const isUnderWay = wanted.current.has(item.id)
      wanted.current.set(item.id, status)
      note(item.id, { status })
      if (!isUnderWay) void carry(item)
    },
  }
}
