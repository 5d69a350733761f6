import type { GivenSource } from './given-source.ts'

const LISTED = 40

/** What an intake wrote that was started anew: the next one begins from nothing. */
const GIVEN_UP = `SELECT l.ref FROM links l JOIN conversations c ON c.id = l.conversation_id
  WHERE c.workspace_id = a.workspace_id AND c.kind = 'setup' AND c.stage = 'Abandoned'`

/** Only their names: the agent reads what it needs. */
export const companyDocuments: GivenSource = (store, { workspace_id, kind }) => {
  const documents = store.all<{ id: string; title: string }>(
    `SELECT id, title FROM artifacts a WHERE workspace_id = ? AND type IN ('document', 'plan')
       ${kind === 'setup' ? `AND id NOT IN (${GIVEN_UP})` : ''}
     ORDER BY updated_at DESC, rowid DESC LIMIT ${LISTED}`,
    workspace_id,
  )
  if (!documents.length) return null
  const lines = documents.map(({ id, title }) => `- ${title} (${id})`)
  return {
    text: `# Company documents\nThe latest; read one with read_document before you rely on it.\n${lines.join('\n')}`,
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
