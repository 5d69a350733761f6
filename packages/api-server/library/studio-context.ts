// What the design author is told of the company.
import { onlyArtifact } from '../artifacts/artifact-in.ts'
import { createArtifact } from '../artifacts/save-artifact.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import type { StudioCompanyContext } from './records.ts'

const LONGEST_DESIGN = 300_000
const LONGEST_CONTEXT = 600_000

/** The company's profile, shortened to what a design turn takes. */
export function companyContext(store: Store, workspaceId: string, workspaceSlug: string) {
  const profile = onlyArtifact(store, workspaceId, 'company_profile')
  return profile ? { workspaceSlug, markdown: profile.content.slice(0, LONGEST_CONTEXT) } : null
}

export function companyDesign(store: Store, workspaceId: string, workspaceSlug: string) {
  const design = onlyArtifact(store, workspaceId, 'company_design')
  if (!design) return null
  const { id: documentId, version_id: revision, content } = design
  return { workspaceSlug, documentId, revision, markdown: content.slice(0, LONGEST_DESIGN) }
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
