import type { Store, Touch } from '../store/store.ts'
import { type CaseRow, lastWordOf, waitsIn } from './case.ts'

/** In the inbox, the founder is done with what the customer said, or takes it up again. The case itself goes on. */
export function setDone(
  store: Store,
  touch: Touch,
  { id, workspace_id: workspaceId }: CaseRow,
  isDone: boolean,
) {
  store.run('UPDATE cases SET done_at = ? WHERE id = ?', isDone ? store.now().toISOString() : null, id)
  touch({ workspaceId, entity: 'case', id })
}

/** Until something else happens in the case, as when the support agent has found something. */
export const isDone = (name: string) =>
  `(${name}.done_at IS NOT NULL AND NOT EXISTS (
     SELECT 1 FROM case_events WHERE case_id = ${name}.id AND created_at > ${name}.done_at))`

/** The support agent has something for the customer since the last word, as once a fault is mended. */
const hasDraft = (name: string) =>
  `EXISTS (SELECT 1 FROM case_events e JOIN case_messages m ON m.rowid = ${lastWordOf(`${name}.id`)}
     WHERE e.case_id = ${name}.id AND e.kind = 'suggestion' AND e.metadata ->> '$.answers' = m.id
     AND e.metadata ->> '$.runId' = ${name}.triage ->> '$.automationRunId')`

/**
 * The founder has said more to the support agent since this run, for a query that calls it `r`. It also goes on by itself, as
 * once the laptop is open again, and what it asked stays open.
 */
export const WENT_ON = `EXISTS (SELECT 1 FROM runs later JOIN messages m ON m.run_id = later.id AND m.user_id IS NOT NULL
  WHERE later.conversation_id = r.conversation_id AND later.rowid > r.rowid)`

/** Its latest report asks the founder something, and neither they nor anybody in the conversation have said more. */
const asksFounder = (name: string) =>
  `EXISTS (SELECT 1 FROM case_events e JOIN case_messages m ON m.rowid = ${lastWordOf(`${name}.id`)}
     JOIN runs r ON r.id = e.metadata ->> '$.runId'
     WHERE e.rowid = (SELECT max(rowid) FROM case_events WHERE case_id = ${name}.id AND kind = 'assessment')
     AND e.metadata ->> '$.asks' = m.id AND NOT ${WENT_ON})`

const isOpen = (name: string) => `${name}.state = 'open' AND NOT ${isDone(name)}`

/** Cases in which somebody waits for an answer; for a query that calls the case by this name. */
export const customerWaits = (name: string) => `(${isOpen(name)} AND ${waitsIn(`${name}.id`)})`

/** Also those for whose customer a letter is ready, or whose agent asks something. */
export const needsFounder = (name: string) =>
  `(${isOpen(name)} AND (${waitsIn(`${name}.id`)} OR ${hasDraft(name)} OR ${asksFounder(name)}))`
