import { caseOf } from '../cases/investigation.ts'
import { type ConversationRow, hasFounderSpoken } from '../conversations/conversation.ts'
import type { Store } from '../store/store.ts'
import { beganBy } from '../turns/began-by.ts'
import { lastRun } from '../turns/current-run.ts'
import type { RunRow } from '../turns/run.ts'

/**
 * Whether a run that broke off is to be brought to its end. Not where the next one of the same does it all: nobody needs
 * yesterday's brief beside today's, or a second look at a customer's case.
 */
export function isStillWanted(store: Store, conversation: ConversationRow): boolean {
  const { id, subject_id } = conversation
  const run = lastRun(store, id)
  if (!run) return true
  const began = beganBy(store, run.id)
  const caseId = caseOf(store, conversation)
  // The founder waits for an answer, or an outside system told what no other run is about.
  if (!began || hasFounderSpoken(store, conversation) || (began === 'event' && !caseId)) return true
  return !store.get(
    `SELECT 1 FROM automations WHERE id = ? AND next_run_at <= ?
     UNION ALL SELECT 1 FROM conversations this JOIN conversations later ON later.subject_id = this.subject_id AND later.rowid > this.rowid
       LEFT JOIN investigations i ON i.id = later.id WHERE this.id = ? AND i.case_id IS ? AND later.created_at >= ?`,
    subject_id,
    store.now().toISOString(),
    id,
    caseId,
    askedUntil(store, run),
  )
}

/** One that began beside an open question was told that it waits, and left to it what it is about. */
const askedUntil = (store: Store, { id, finished_at }: RunRow) =>
  store.get(`SELECT 1 FROM prompts WHERE run_id = ? AND kind = 'question' AND answer IS NULL`, id)
    ? (finished_at ?? store.now().toISOString())
    : ''
