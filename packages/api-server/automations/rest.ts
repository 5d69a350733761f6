// An agent tool that is out of its limit, signed out or gone serves nobody for a while: what an agent was to do waits.
import type { ConversationRow } from '../conversations/conversation.ts'
import { ownerOf } from '../store/owned.ts'
import type { Store } from '../store/store.ts'
import { beganBy } from '../turns/began-by.ts'
import { lastRun } from '../turns/current-run.ts'
import { type RunRow, TOOL_AWAY, type TurnEnd } from '../turns/run.ts'
import type { AutomationRow } from './automation.ts'

/** Where the tool doesn't say when it serves again. */
const WHILE_MS = 60 * 60 * 1000

/** For a query over the automations `a`, with the present moment. */
export const IS_RESTED = '(a.rests_until IS NULL OR a.rests_until <= ?)'

/** Gives back what a run could not do, so that it begins anew. Answers whether the founder knows of it already. */
export function restAfter(
  store: Store,
  { id, subject_id, workspace_id }: ConversationRow,
  run: RunRow,
  end: TurnEnd,
): boolean {
  // What it owes is due now that the tool serves again.
  if (end.status === 'Completed')
    store.run(
      `UPDATE automations SET rests_until = NULL, rests_because = NULL,
         next_run_at = iif(owes_run, min(next_run_at, ?), next_run_at) WHERE id = ?`,
      store.now().toISOString(),
      subject_id,
    )
  if (end.status !== 'Failed' || end.reason !== TOOL_AWAY) return false
  const now = store.now()
  const later = new Date(now.getTime() + WHILE_MS).toISOString()
  const until = end.until && end.until > now.toISOString() ? end.until : later
  store.run(
    'UPDATE automations SET rests_until = ?, rests_because = ? WHERE id = ?',
    until,
    end.error,
    subject_id,
  )
  const began = beganBy(store, run.id)
  // Nothing goes back to an agent that was switched off meanwhile.
  if (began === 'schedule')
    store.run(
      'UPDATE automations SET next_run_at = ?, owes_run = 1 WHERE id = ? AND enabled = 1 AND next_run_at IS NOT NULL',
      until,
      subject_id,
    )
  // A later turn of the same run answers the founder: what the event asked for was done before.
  if (began === 'event')
    store.run(
      `UPDATE automation_events SET conversation_id = NULL, given_back_by = conversation_id
       WHERE conversation_id = ? AND automation_id IN (SELECT id FROM automations WHERE enabled = 1)`,
      id,
    )
  forgetVainTry(store, subject_id!, id)
  const before = store.get<{ exit_reason: string | null }>(
    `SELECT r.exit_reason FROM runs r JOIN workspaces w ON w.id = r.workspace_id
     WHERE w.owner_id = ? AND r.engine = ? AND r.id <> ? AND (r.status = 'Completed' OR r.exit_reason = ?)
     ORDER BY r.rowid DESC LIMIT 1`,
    ownerOf(store, workspace_id),
    run.engine,
    run.id,
    TOOL_AWAY,
  )
  return before?.exit_reason === TOOL_AWAY
}

/** While a tool is away for days, the first try and the latest tell all: the one between them goes, unless the founder asked for it. */
function forgetVainTry(store: Store, automationId: string, latest: string) {
  const [middle, first] = store.all<{ id: string; isVain: 0 | 1 }>(
    `SELECT c.id, NOT EXISTS (SELECT 1 FROM runs WHERE conversation_id = c.id AND (exit_reason IS NOT '${TOOL_AWAY}' OR trigger_source = 'founder'))
       AND NOT EXISTS (SELECT 1 FROM messages WHERE conversation_id = c.id AND (heard = 1 OR user_id IS NOT NULL)) AS isVain
     FROM conversations c WHERE c.subject_id = ? AND c.id <> ? ORDER BY c.rowid DESC LIMIT 2`,
    automationId,
    latest,
  )
  if (middle?.isVain && first?.isVain) store.run('DELETE FROM conversations WHERE id = ?', middle.id)
}

/**
 * Its last scheduled run was given back. Whoever begins it before its time begins it as a scheduled one: once a device
 * takes that up, the next one is that of the schedule.
 */
export const owesRun = ({ owes_run }: AutomationRow) => owes_run === 1

/** What a run gave back is its own again once the founder goes on with it, so that it isn't done twice. Answers what began it. */
export function takeAgain(store: Store, automation: AutomationRow, conversationId: string) {
  const isTaken = store.run(
    `UPDATE automation_events SET conversation_id = given_back_by, given_back_by = NULL
     WHERE given_back_by = ? AND conversation_id IS NULL`,
    conversationId,
  )
  if (isTaken) return 'event'
  const last = lastRun(store, conversationId)
  const isAway = last?.exit_reason === TOOL_AWAY && beganBy(store, last.id) === 'schedule'
  return isAway && owesRun(automation) ? 'schedule' : undefined
}
