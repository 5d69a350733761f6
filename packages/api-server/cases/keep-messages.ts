// What was said in a case stays said, also when its source no longer shows it: a source adds to it, and corrects its own
// words, but takes nothing back. Here alone it is recorded who waits: each customer's message does until it is settled.
import { randomUUID } from 'node:crypto'
import type { SourceMessage } from '../integrations/tool-server/support-tools.ts'
import type { Store } from '../store/store.ts'
import { type CaseMessageRow, type CaseRow, messagesOfCase, waits } from './case.ts'
import { isDone } from './needs-founder.ts'

/** What was typed here has no id elsewhere. */
export type Said = Omit<SourceMessage, 'id'> & Partial<Pick<SourceMessage, 'id'>>

/** The oldest first; answers what wasn't known, whatever its time. */
export function keepMessages(
  store: Store,
  { id: caseId, workspace_id }: Pick<CaseRow, 'id' | 'workspace_id'>,
  messages: Said[],
): Said[] {
  const idOf = ({ id }: Said) => (id ? `${caseId} ${id}` : randomUUID())
  const given = messages.map(said => ({ said, id: idOf(said) }))
  const ids = new Set(given.map(({ id }) => id))
  const known = new Map(messagesOfCase(store, caseId).map(message => [message.id, message]))
  /** Some systems number their messages anew; then time and words tell. */
  const renamed = [...known.values()].filter(({ id }) => !ids.has(id))
  function knownAs(id: string, { at, content }: Said): CaseMessageRow | undefined {
    const place = renamed.findIndex(one => one.written_at === at && one.content === content)
    return known.get(id) ?? (place < 0 ? undefined : renamed.splice(place, 1)[0])
  }
  const kept = given.map(({ said, id }) => ({ said, id, before: knownAs(id, said) }))
  const news = kept.flatMap(({ said, before }) => (before ? [] : [said]))
  if (news.some(waits)) settleWhatWasOver(store, caseId)
  for (const { said, id, before } of kept) {
    const { author, writer = null, content, at: written_at, thread = null, to } = said
    const row = { id, author, writer, content, written_at, thread }
    const settled = said.settled || to?.length === 0 ? 1 : 0
    if (before)
      store.run(
        `UPDATE case_messages SET id = ?, author = ?, writer = ?, content = ?, written_at = ?, thread = ?,
           settled = max(settled, ?) WHERE id = ?`,
        ...Object.values(row),
        settled,
        before.id,
      )
    else {
      if (author !== 'customer') settleAnswered(store, caseId, to)
      store.insert('case_messages', { ...row, workspace_id, case_id: caseId, settled })
    }
  }
  return news
}

/** An answer settles all that was written so far by those whom it is for. */
const settleAnswered = (store: Store, caseId: string, to: string[] | undefined) =>
  store.run(
    `UPDATE case_messages SET settled = 1 WHERE case_id = ? AND author = 'customer' AND NOT settled
     AND (? OR ifnull(writer, '') IN (SELECT value FROM json_each(?)))`,
    caseId,
    to ? 0 : 1,
    JSON.stringify(to ?? []),
  )

/** Who writes in a case that is closed, or that the founder is done with, opens it for their own words alone. */
const settleWhatWasOver = (store: Store, caseId: string) =>
  store.run(
    `UPDATE case_messages SET settled = 1 WHERE author = 'customer' AND NOT settled
     AND case_id = (SELECT id FROM cases c WHERE id = ? AND (state = 'resolved' OR ${isDone('c')}))`,
    caseId,
  )
