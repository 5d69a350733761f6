// When an automation runs next, by the clock of its founder.
import type { AutomationConfig } from '@quorvane/operating-contracts'
import { nextTime, timezoneOf } from '../account/clock.ts'
import type { ConversationRow } from '../conversations/conversation.ts'
import { documentOf, isPursued, type SalesRow } from '../sales/sales-record.ts'
import type { Store, Touch } from '../store/store.ts'
import { openRun } from '../turns/speak.ts'
import { type AutomationRow, automationOf, configOf, IS_AUTOMATION } from './automation.ts'

export const nextRun = (config: AutomationConfig, timezone: string, after: Date): string | null =>
  config.kind === 'scheduled' ? nextTime(config.cronExpression, timezone, after) : null

/**
 * Sets the next time of everything that follows the founder's clock, from now on; observations keep one of their own.
 * What is due already, and waits for the run before it or for its agent tool, stays due.
 */
export function rescheduleAll(store: Store, touch: Touch, { id: workspaceId }: { id: string }) {
  const rows = store.all<AutomationRow>(
    `SELECT a.* FROM automations a
     WHERE a.workspace_id = ? AND a.enabled = 1 AND a.next_run_at > ? AND a.owes_run = 0
       AND ${IS_AUTOMATION}`,
    workspaceId,
    store.now().toISOString(),
  )
  for (const row of rows) setNextRun(store, row)
  if (rows.length) touch({ workspaceId, entity: 'automation_run' })
}

/** None while nobody goes after the lead or audience that it works on. */
function nextRunOf(store: Store, row: AutomationRow): string | null {
  const { salesRecordId } = configOf(row)
  const subject =
    salesRecordId && store.get<SalesRow>('SELECT * FROM sales_records WHERE id = ?', salesRecordId)
  const isOn = row.enabled && (!subject || isPursued(documentOf(subject)))
  return isOn ? nextRun(configOf(row), timezoneOf(store, row.workspace_id), store.now()) : null
}

/** From now on: whatever it owes is begun, or not wanted any more. */
export const setNextRun = (store: Store, row: AutomationRow) =>
  store.run(
    'UPDATE automations SET next_run_at = ?, owes_run = 0 WHERE id = ?',
    nextRunOf(store, row),
    row.id,
  )

/** A scheduled run that a device takes up late stands for all the times that came while it waited. */
export function catchUp(store: Store, conversation: ConversationRow) {
  if (openRun(store, conversation.id)?.trigger_source !== 'schedule') return
  const row = automationOf(store, conversation)
  if (row) setNextRun(store, row)
}

/** A clock that ran ahead leaves a time that is too late: none lies beyond the next one from now. */
export function bringForward(store: Store, row: AutomationRow) {
  const next = nextRunOf(store, row)
  if (!next || next < row.next_run_at!) passOver(store, row)
}

/** Goes on with its next time, and leaves out the one that is set. */
export const passOver = (store: Store, row: AutomationRow) =>
  store.write(touch => {
    setNextRun(store, row)
    touch({ workspaceId: row.workspace_id, entity: 'automation_run', id: row.id })
  })
