// A company follows its own copy of a document, else the founder's copy for all companies, else Quorvane's text. A copy
// is an artifact, so its history is kept and read like any other.
import { type ArtifactRow, addVersion, createArtifact } from '../artifacts/save-artifact.ts'
import { allRooms } from '../conversations/room.ts'
import type { Store, Touch } from '../store/store.ts'
import { baselineOf } from './baseline/baseline.ts'
import type { OperatingDocumentWithContent, OperatingScope, OperatingSlug } from './records.ts'

export interface Company {
  accountId: string
  workspaceId: string
}
export type OwnScope = Exclude<OperatingScope, 'baseline'>

/** The founder's choices for agents, kept as JSON text beside the documents. */
export const POSTURE = 'posture'
type CopySlug = OperatingSlug | typeof POSTURE

export type CopyRow = ArtifactRow & { content: string; source: 'founder' | 'agent' }

export const copyAt = (store: Store, { accountId, workspaceId }: Company, slug: CopySlug, scope: OwnScope) =>
  store.get<CopyRow>(
    `SELECT a.*, v.content, v.source FROM operating_copies c
       JOIN artifacts a ON a.id = c.artifact_id JOIN artifact_versions v ON v.id = a.version_id
     WHERE c.account_id = ? AND c.slug = ? AND c.company = ?`,
    accountId,
    slug,
    scope === 'workspace' ? workspaceId : '',
  )

const ARCHIVED = /^> Archived on \d{4}-\d{2}-\d{2}\n\n/
export const withoutArchiveLine = (content: string) => content.replace(ARCHIVED, '')
export const archivedText = (content: string, now: Date) =>
  `> Archived on ${now.toISOString().slice(0, 10)}\n\n${withoutArchiveLine(content)}`

/** What a company follows; for the scope "account", what companies without a copy of their own follow. */
export function inForce(
  store: Store,
  company: Company,
  slug: OperatingSlug,
  at: OwnScope = 'workspace',
): OperatingDocumentWithContent {
  const { kind, title, content } = baselineOf(slug)
  const lanes = allRooms()
    .filter(room => room.guidance.includes(slug))
    .map(room => room.kind)
  const document = { slug, kind, title, lanes, editable: true }
  for (const scope of at === 'workspace' ? (['workspace', 'account'] as const) : (['account'] as const)) {
    const copy = copyAt(store, company, slug, scope)
    if (copy)
      return {
        ...document,
        scope,
        id: copy.id,
        revision: copy.version_id,
        updatedAt: copy.updated_at,
        editedBy: copy.source,
        archived: ARCHIVED.test(copy.content),
        content: copy.content,
      }
  }
  const shipped = { scope: 'baseline', id: '', revision: '', updatedAt: null, editedBy: null } as const
  return { ...document, ...shipped, archived: false, content }
}

interface Save {
  slug: CopySlug
  scope: OwnScope
  content: string
  reason: string
  source: 'founder' | 'agent'
}

export function saveCopy(store: Store, touch: Touch, company: Company, { slug, scope, ...saved }: Save) {
  const { accountId, workspaceId } = company
  const copy = copyAt(store, company, slug, scope)
  if (copy) {
    addVersion(store, touch, copy, saved)
    // A copy for all companies may lie in another one.
    if (copy.workspace_id !== workspaceId) touch({ workspaceId, entity: 'artifact', id: copy.id })
    return
  }
  const title = slug === POSTURE ? 'Agent posture' : baselineOf(slug).title
  const { artifactId } = createArtifact(store, touch, workspaceId, {
    ...saved,
    title,
    type: 'operating_document',
  })
  store.insert('operating_copies', {
    artifact_id: artifactId,
    account_id: accountId,
    company: scope === 'workspace' ? workspaceId : '',
    slug,
  })
}

/** What holds for all companies outlives the one in which it was written, as long as there is another. */
export function handOnAccountCopies(store: Store, { accountId, workspaceId }: Company) {
  const heir = store.get<{ id: string }>(
    'SELECT id FROM workspaces WHERE owner_id = ? AND id <> ? ORDER BY rowid LIMIT 1',
    accountId,
    workspaceId,
  )
  if (!heir) return
  const copies = `SELECT artifact_id FROM operating_copies WHERE account_id = ? AND company = ''`
  for (const [table, id] of [
    ['artifacts', 'id'],
    ['artifact_versions', 'artifact_id'],
  ])
    store.run(
      `UPDATE ${table} SET workspace_id = ? WHERE workspace_id = ? AND ${id} IN (${copies})`,
      heir.id,
      workspaceId,
      accountId,
    )
}
