import { baselineOf, SLUGS } from '../../operating-documents/baseline/baseline.ts'
import { inForce } from '../../operating-documents/copies.ts'
import type { GivenSource } from './given.ts'

/** The guidance in force for this kind of work, as the founder keeps it. */
export const operatingDocuments: GivenSource = (store, { workspace_id: workspaceId, kind: room }) => {
  const { accountId } = store.get<{ accountId: string }>(
    'SELECT owner_id AS accountId FROM workspaces WHERE id = ?',
    workspaceId,
  )!
  const documents = SLUGS.filter(slug => baselineOf(slug).lanes.includes(room))
    .map(slug => inForce(store, { accountId, workspaceId }, slug))
    .filter(document => !document.archived)
  if (!documents.length) return null
  const texts = documents.map(({ title, slug, content }) => `## ${title} (${slug})\n${content.trim()}`)
  return {
    text: `# Operating documents\nHow the founder wants work done here.\n\n${texts.join('\n\n')}`,
    sources: documents.map(({ kind, slug, title, revision }) => ({
      kind: kind === 'skill' ? 'operating_skill' : 'operating_rule',
      ref:
        kind === 'skill'
          ? `skill:${slug}/${revision || 'baseline'}`
          : `operating:${slug}@${revision || 'baseline'}`,
      includedWhy: title,
      state: 'current',
    })),
  }
}
