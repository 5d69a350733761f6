// A tool server may move, as from a developer's machine to production. Its conversations tell that it is the same: they
// keep their ids, and what was said in them at which time. Ids alone prove nothing, since many systems count from one.
import type { SourceConversation } from '../integrations/tool-server/support-tools.ts'
import type { Store, Touch } from '../store/store.ts'
import { type CaseRow, messagesOfCase } from './case.ts'

interface Place {
  workspaceId: string
  source: string
}

/** Cases and the state of the import go along with a tool server that answers under a new address. */
export function followMovedSource(
  store: Store,
  touch: Touch,
  { workspaceId, source }: Place,
  conversations: SourceConversation[],
) {
  const others = store.all<{ source: string }>(
    `SELECT DISTINCT source FROM cases WHERE workspace_id = ? AND source LIKE 'http%' AND source <> ?`,
    workspaceId,
    source,
  )
  const isTheSame = (former: string) =>
    conversations.some(({ id, messages }) => {
      const known = store.get<Pick<CaseRow, 'id'>>(
        'SELECT id FROM cases WHERE workspace_id = ? AND source = ? AND external_id = ?',
        workspaceId,
        former,
        id,
      )
      return (
        known &&
        messagesOfCase(store, known.id).some(({ written_at, content }) =>
          messages.some(one => one.at === written_at && one.content === content),
        )
      )
    })
  const former = others.find(other => isTheSame(other.source))?.source
  if (!former) return
  const moved = `SET source = ? WHERE workspace_id = ? AND source = ?`
  store.run(`UPDATE OR IGNORE cases ${moved}`, source, workspaceId, former)
  store.run(`UPDATE OR REPLACE support_imports ${moved}`, source, workspaceId, former)
  touch({ workspaceId, entity: 'case' })
}
