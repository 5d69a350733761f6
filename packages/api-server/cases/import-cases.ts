// Customers' conversations come in page by page. The cursor is kept with each page, so an import that was stopped or
// failed goes on where it was.
import type { Services } from '../context.ts'
import { isUnchanged } from '../integrations/connection.ts'
import { stands } from '../integrations/notice.ts'
import { Refusal } from '../refusal.ts'
import type { Store } from '../store/store.ts'
import { type KnownSource, supportSourcesOf, withSupportSource } from './known-sources.ts'
import { followMovedSource } from './moved-source.ts'
import { customerWaits } from './needs-founder.ts'
import { closeNoCases } from './no-cases.ts'
import { keepConversation } from './receive-case.ts'
import { settleShown } from './shown.ts'
import { wakeSupport } from './wake-support.ts'

export interface ImportRow {
  cursor: string | null
  is_part_way: 0 | 1
  initial_scan_done: 0 | 1
  paused: 0 | 1
  last_completed_at: string | null
  last_error: string | null
}

export const importOf = (store: Store, workspaceId: string, source: string) =>
  store.get<ImportRow>(
    'SELECT * FROM support_imports WHERE workspace_id = ? AND source = ?',
    workspaceId,
    source,
  )

export function saveImport(
  store: Store,
  { workspaceId, source }: { workspaceId: string; source: string },
  changes: Partial<ImportRow>,
) {
  store.run(
    'INSERT INTO support_imports (workspace_id, source) VALUES (?, ?) ON CONFLICT DO NOTHING',
    workspaceId,
    source,
  )
  const columns = Object.keys(changes).map(column => `${column} = ?`)
  store.run(
    `UPDATE support_imports SET ${columns.join(', ')} WHERE workspace_id = ? AND source = ?`,
    ...Object.values(changes),
    workspaceId,
    source,
  )
}

export interface ImportedPage {
  imported: number
  more: boolean
  /** Another import of the same source is at it, and this one did nothing. */
  skipped: boolean
}

/** A mailbox holds more than customers' letters, so nothing is read from it before the founder says so. */
export const isInUse = (store: Store, workspaceId: string, { kind, address }: KnownSource) =>
  kind === 'company-mcp' || importOf(store, workspaceId, address) !== undefined

export const supportSourcesInUse = (store: Store, workspaceId: string) =>
  supportSourcesOf(store, workspaceId).filter(source => isInUse(store, workspaceId, source))

/** By workspace and source: two readers with one cursor would bring the same page twice. */
const underWay = new Set<string>()

/** One page may fail. */
const PATIENCE = 5
/** By connection that stands as such: how often its import failed in a row. */
const failures = new Map<string, number>()
export const isStuck = (connectionId: string) => (failures.get(connectionId) ?? 0) >= PATIENCE

/** The server's own imports heed a pause; a founder who asks for one means it. */
export async function importPage(
  services: Services,
  workspaceId: string,
  known: KnownSource,
  { byItself = false } = {},
): Promise<ImportedPage> {
  const { store } = services
  const { id } = known.connection
  // Pages take their time: what is disconnected, replaced or paused meanwhile brings nothing in any more.
  const isWanted = () =>
    isUnchanged(store, known.connection) && !(byItself && importOf(store, workspaceId, known.address)?.paused)
  const requireWanted = () => {
    if (!isWanted()) throw new Refusal('CONFLICT', 'This support source changed meanwhile. Look at it again.')
  }
  requireWanted()
  if (!isInUse(store, workspaceId, known))
    throw new Refusal('PRECONDITION_FAILED', 'This mailbox is not used for customers’ cases.')
  const place = { workspaceId, source: known.address }
  const lock = `${workspaceId} ${known.address}`
  if (underWay.has(lock)) return { imported: 0, more: true, skipped: true }
  underWay.add(lock)
  const earlier = importOf(store, workspaceId, place.source)
  try {
    const page = await withSupportSource(services, known, source => source.page(earlier?.cursor ?? null))
    if (page.more && (!page.cursor || page.cursor === earlier?.cursor))
      throw new Refusal('BAD_REQUEST', 'The support source names no next page, so the import can’t go on.')
    // On its own: it holds also where the source turns out to be paused.
    if (!earlier?.initial_scan_done && known.kind === 'company-mcp' && isUnchanged(store, known.connection))
      store.write(touch => followMovedSource(store, touch, place, page.conversations))
    failures.delete(id)
    return store.write(touch => {
      requireWanted()
      // A backlog is history: the agent looks into the end of it, and into what comes after.
      const wakes = importOf(store, workspaceId, place.source)?.initial_scan_done === 1
      const kept = page.conversations.filter(conversation => {
        settleShown(services, touch, place, conversation)
        return keepConversation(store, touch, place, conversation, { wakes })
      })
      const hasCleared = !!page.noCases?.length && closeNoCases(store, touch, place, page.noCases)
      saveImport(store, place, {
        cursor: page.cursor ?? earlier?.cursor ?? null,
        is_part_way: page.more ? 1 : 0,
        last_error: null,
        ...(!page.more && { initial_scan_done: 1, last_completed_at: store.now().toISOString() }),
      })
      // Its first looks may all have gone to what is no case.
      if (!page.more && (!wakes || hasCleared)) lookIntoLatest(store, place)
      if (earlier?.last_error) touch({ workspaceId, entity: 'case' })
      return { imported: kept.length, more: page.more, skipped: false }
    })
  } catch (cause) {
    failures.set(id, stands(store, id) ? (failures.get(id) ?? 0) + 1 : 0)
    // Said once: whoever hears of it reads all cases again.
    const isNews = cause instanceof Refusal && cause.message !== earlier?.last_error
    if (cause instanceof Refusal && (isNews || failures.get(id) === PATIENCE) && isWanted())
      store.write(touch => {
        saveImport(store, place, { last_error: cause.message })
        touch({ workspaceId, entity: 'case' })
      })
    throw cause
  } finally {
    underWay.delete(lock)
  }
}

const LATEST = 5

/** Who wrote last before the source was connected waits like those who write after it; all of a backlog would be too much. */
function lookIntoLatest(store: Store, { workspaceId, source }: { workspaceId: string; source: string }) {
  const waiting = store.all<{ id: string }>(
    `SELECT id FROM cases c WHERE workspace_id = ? AND source = ? AND ${customerWaits('c')}
       AND NOT EXISTS (SELECT 1 FROM investigations WHERE case_id = c.id)
     ORDER BY (SELECT max(written_at) FROM case_messages WHERE case_id = c.id) DESC, rowid LIMIT ${LATEST}`,
    workspaceId,
    source,
  )
  for (const { id: caseId } of waiting) wakeSupport(store, workspaceId, { caseId, type: 'report.created' })
}
