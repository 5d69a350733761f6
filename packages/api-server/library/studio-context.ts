// What the design author is told of the company.
import { createArtifact } from '../artifacts/save-artifact.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import type { StudioCompanyContext } from './records.ts'

const LONGEST_DESIGN = 300_000
const LONGEST_CONTEXT = 600_000

const newest = (store: Store, workspaceId: string, type: string) =>
  store.get<{ documentId: string; revision: string; markdown: string }>(
    `SELECT a.id AS documentId, v.id AS revision, v.content AS markdown
     FROM artifacts a JOIN artifact_versions v ON v.id = a.version_id
     WHERE a.workspace_id = ? AND a.type = ? ORDER BY a.rowid DESC LIMIT 1`,
    workspaceId,
    type,
  )

/** The company's profile, shortened to what a design turn takes. */
export function companyContext(store: Store, workspaceId: string, workspaceSlug: string) {
  const profile = newest(store, workspaceId, 'company_profile')
  return profile ? { workspaceSlug, markdown: profile.markdown.slice(0, LONGEST_CONTEXT) } : null
}

export function companyDesign(store: Store, workspaceId: string, workspaceSlug: string) {
  const design = newest(store, workspaceId, 'company_design')
  return design ? { workspaceSlug, ...design, markdown: design.markdown.slice(0, LONGEST_DESIGN) } : null
}

/** A workspace has its design document from the first time that the studio asks for it. */
export const getStudioCompanyContext = inWorkspace.query(
  ({ ctx: { store, workspace } }): StudioCompanyContext => {
    const { id, slug } = workspace
    if (!companyDesign(store, id, slug))
      store.write(touch => {
        if (companyDesign(store, id, slug)) return
        createArtifact(store, touch, id, {
          title: 'Company design',
          type: 'company_design',
          content: '# Company design\n',
          source: 'founder',
        })
      })
    return { design: companyDesign(store, id, slug), context: companyContext(store, id, slug) }
  },
)
