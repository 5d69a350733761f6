import type { ConversationRow } from '../conversations/conversation.ts'
import type { Store } from '../store/store.ts'

export interface FoundDocument {
  artifactId: string
  title: string
  updatedAt: string
}

/** What an intake wrote that was started anew: the next one begins from nothing. */
const GIVEN_UP = `SELECT l.ref FROM links l JOIN conversations c ON c.id = l.conversation_id
  WHERE c.workspace_id = a.workspace_id AND c.kind = 'setup' AND c.stage = 'Abandoned'`

/**
 * The company's documents with some words in their title or text, the last changed first. What the founder told support for
 * every case stands in its notes alone, and holds for an offer or a public answer, too.
 */
export const findDocuments = (
  store: Store,
  { workspace_id, kind }: Pick<ConversationRow, 'workspace_id' | 'kind'>,
  words = '',
): FoundDocument[] =>
  store.all(
    `SELECT a.id AS artifactId, a.title, a.updated_at AS updatedAt FROM artifacts a
     WHERE a.workspace_id = ? AND a.type IN ('document', 'plan', 'support_notes')
       ${kind === 'setup' ? `AND a.id NOT IN (${GIVEN_UP})` : ''}
       AND (? = '' OR instr(folded(a.title), folded(?))
         OR EXISTS (SELECT 1 FROM artifact_versions v WHERE v.id = a.version_id AND instr(folded(v.content), folded(?))))
     ORDER BY a.updated_at DESC, a.rowid DESC`,
    workspace_id,
    words,
    words,
    words,
  )
