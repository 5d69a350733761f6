import { findDocuments } from '../../artifacts/find-documents.ts'
import type { GivenSource } from './given-source.ts'

const LISTED = 40

/** Only their names: the agent reads what it needs. */
export const companyDocuments: GivenSource = (store, conversation) => {
  const documents = findDocuments(store, conversation)
  if (!documents.length) return null
  const lines = documents.slice(0, LISTED).map(({ artifactId, title }) => `- ${title} (${artifactId})`)
  // A founder's oldest rule may be the one that counts.
  const more =
    documents.length > LISTED
      ? ` These are ${LISTED} of ${documents.length}: before you take something for unwritten, search the others with read_document.`
      : ''
  return {
    text: `# Company documents\nThe latest; read one with read_document before you rely on it.${more}\n${lines.join('\n')}`,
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
