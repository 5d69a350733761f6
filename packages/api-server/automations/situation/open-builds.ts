import { IS_OPEN } from '../../builds/build-status.ts'
import { waitsFor } from '../../builds/may-begin.ts'
import { BUILDS, buildById } from '../../builds/own-record.ts'
import { nameOf } from '../../conversations/conversation.ts'
import type { Store } from '../../store/store.ts'
import { cut } from '../../text.ts'
import { firstLine, lastReply } from '../../turns/last-reply.ts'
import { LAST_RUN } from './last-run.ts'
import { LISTED } from './listed.ts'

/** A Build's name is what the founder asked for; only its words tell what it found and made. */
function lastSaid(store: Store, id: string) {
  const said = cut(firstLine(lastReply(store, id)), 200)
  return said && `; last said: ${said}`
}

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
      if (status) return `${nameOf(build)}: latest turn ${status}, ${clock(at)}${lastSaid(store, id)}`
      const before = waitsFor(store, buildById(store, id))
      return `${nameOf(build)}: ${before.length ? `begins after ${before.join(', ')}` : 'has not begun'}`
    })

/** What the founder accepted since the automation's last run that ended well: its agent can read of it nowhere else. */
export const finishedBuilds = (
  store: Store,
  workspaceId: string,
  runId: string,
  clock: (at: string) => string,
) =>
  store
    .all<{ id: string; title: string | null; objective: string; at: string }>(
      `SELECT b.id, b.title, b.objective, own.completed_at AS at FROM ${BUILDS}
     WHERE b.workspace_id = ? AND own.completed_at > ${LAST_RUN}
     ORDER BY at DESC LIMIT ${LISTED}`,
      workspaceId,
      runId,
    )
    .map(build => `${nameOf(build)}, ${clock(build.at)}${lastSaid(store, build.id)}`)
