// What was said in a case stays said, also when its source no longer shows it: a source adds to it, and corrects its own
// words, but takes nothing back.
import { randomUUID } from 'node:crypto'
import type { SourceMessage } from '../integrations/tool-server/support-tools.ts'
import type { Store } from '../store/store.ts'
import { type CaseMessageRow, type CaseRow, messagesOfCase } from './case.ts'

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
  return given.flatMap(({ said, id }) => {
    const { author, writer = null, content, at, thread = null } = said
    const aside = said.aside ? 1 : 0
    const before = knownAs(id, said)
    if (before)
      store.run(
        `UPDATE case_messages SET id = ?, author = ?, writer = ?, aside = ?, content = ?, written_at = ?, thread = ?
         WHERE id = ?`,
        id,
        author,
        writer,
        aside,
        content,
        at,
        thread,
        before.id,
      )
    else
      store.insert('case_messages', {
        id,
        workspace_id,
        case_id: caseId,
        author,
        writer,
        aside,
        content,
        written_at: at,
        thread,
      })
    return before ? [] : [said]
  })
}
