// Films that are paid for and wait at fal, which doesn't let Quorvane in: it is disconnected, or refuses the key. Only
// the founder can mend that, so each says why it waits, Home names them, and one notification tells of all.
import { notify, settle } from '../notifications/notify.ts'
import type { Store, Touch } from '../store/store.ts'
import type { Trouble } from '../troubles/records.ts'
import { type GenerationRow, UNDER_WAY_AT_FAL } from './generation.ts'

const CONNECTION = '/settings/integrations?open=fal'

const shutOut = (store: Store, workspaceId: string) =>
  store.all<{ id: string; title: string; error: string }>(
    `SELECT a.id, a.payload ->> '$.request.title' AS title, g.error FROM generations g JOIN actions a ON a.id = g.action_id
     WHERE g.workspace_id = ? AND g.shut_out_since IS NOT NULL AND g.${UNDER_WAY_AT_FAL} ORDER BY g.rowid`,
    workspaceId,
  )

export function noteShutOut(store: Store, touch: Touch, row: GenerationRow, reason: string) {
  const { action_id: id, workspace_id: workspaceId } = row
  const isKnown = shutOut(store, workspaceId).length > 0
  const changed = store.run(
    `UPDATE generations SET error = ?, shut_out_since = ifnull(shut_out_since, ?)
     WHERE action_id = ? AND ${UNDER_WAY_AT_FAL} AND (shut_out_since IS NULL OR error IS NOT ?)`,
    reason,
    store.now().toISOString(),
    id,
    reason,
  )
  if (!changed) return
  touch({ workspaceId, entity: 'video' })
  if (isKnown) return
  const [{ title } = { title: '' }] = shutOut(store, workspaceId)
  notify(store, touch, workspaceId, {
    kind: 'media_failed',
    title: `Waits at fal: ${title}`,
    body: `${reason} What is paid for comes as soon as Quorvane can ask fal again.`,
    route: CONNECTION,
    waitsFor: id,
  })
}

export function noteLetIn(store: Store, touch: Touch, { action_id: id, workspace_id }: GenerationRow) {
  store.run('UPDATE generations SET error = NULL, shut_out_since = NULL WHERE action_id = ?', id)
  settle(store, touch, workspace_id, id)
  touch({ workspaceId: workspace_id, entity: 'video' })
}

export const filmTroubles = (store: Store, workspaceId: string): Trouble[] =>
  shutOut(store, workspaceId).map(({ id, title, error }) => ({
    id: `film-${id}`,
    title: `“${title}” is paid for and waits at fal`,
    detail: error,
    route: CONNECTION,
    actionLabel: 'Open fal',
  }))
