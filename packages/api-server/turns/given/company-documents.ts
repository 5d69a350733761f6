import { findDocuments } from '../../artifacts/find-documents.ts'
import type { Store } from '../../store/store.ts'
import { listed } from '../../text.ts'
import type { GivenSource } from './given-source.ts'

const LISTED = 40

/** Only their names: the agent reads what it needs. */
export const companyDocuments: GivenSource = (store, conversation) => {
  const documents = findDocuments(store, conversation)
  if (!documents.length) return null
  const changed = changedByOthers(store, conversation.id)
  const lines = documents
    .slice(0, LISTED)
    .map(
      ({ artifactId, title }) =>
        `${title} (${artifactId})${changed.has(artifactId) ? ', changed since you saved it' : ''}`,
    )
  // A founder's oldest rule may be the one that counts.
  const more =
    documents.length > LISTED
      ? ` These are ${LISTED} of ${documents.length}: before you take something for unwritten, search the others with read_document.`
      : ''
  return {
    text: `# Company documents\nThe latest; read one with read_document before you rely on it.${more}\n${listed(lines)}`,
    sources: [
      {
        kind: 'company_document',
        ref: 'documents',
        includedWhy: 'Titles of the latest documents',
        state: 'current',
      },
    ],
  }
}

/** An agent relies on what it wrote itself, which the founder may have corrected in the Library. */
const changedByOthers = (store: Store, conversationId: string) =>
  new Set(
    store
      .all<{ id: string }>(
        `SELECT a.id FROM left_versions l JOIN artifacts a ON a.id = l.subject_id AND a.version_id <> l.version_id
         WHERE l.conversation_id = ?`,
        conversationId,
      )
      .map(({ id }) => id),
  )
