import { IS_OPEN } from '../../builds/build-status.ts'
import { waitsFor } from '../../builds/may-begin.ts'
import { BUILDS, buildById } from '../../builds/own-record.ts'
import { nameOf } from '../../conversations/conversation.ts'
import type { Store } from '../../store/store.ts'
import { LISTED } from './listed.ts'

export const openBuilds = (store: Store, workspaceId: string, clock: (at: string) => string) =>
  store
    .all<{
      id: string
      title: string | null
      objective: string
      status: string | null
      at: string
    }>(
      `SELECT b.id, b.title, b.objective, r.status, ifnull(r.finished_at, r.created_at) AS at
     FROM ${BUILDS} LEFT JOIN runs r ON r.rowid = (SELECT max(rowid) FROM runs WHERE conversation_id = b.id)
     WHERE b.workspace_id = ? AND ${IS_OPEN} ORDER BY b.changed DESC LIMIT ${LISTED}`,
      workspaceId,
    )
    .map(build => {
      const { id, status, at } = build
      if (status) return `${nameOf(build)}: latest turn ${status}, ${clock(at)}`
      const before = waitsFor(store, buildById(store, id))
      return `${nameOf(build)}: ${before.length ? `begins after ${before.join(', ')}` : 'has not begun'}`
    })
