import type { GivenSource } from './given-source.ts'

const LISTED = 40

/** Only their names: the agent reads what it needs. */
export const companyDocuments: GivenSource = (store, { workspace_id }) => {
  const documents = store.all<{ id: string; title: string }>(
    `SELECT id, title FROM artifacts WHERE workspace_id = ? AND type IN ('document', 'plan')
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
