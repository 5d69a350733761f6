import { onlyArtifact } from '../../artifacts/artifact-in.ts'
import { shortened } from '../../text.ts'
import type { GivenSource } from './given-source.ts'

const LONGEST = 30_000

export const companyProfile: GivenSource = (store, { workspace_id }) => {
  const workspace = store.get<{ name: string }>('SELECT name FROM workspaces WHERE id = ?', workspace_id)!
  const profile = onlyArtifact(store, workspace_id, 'company_profile')
  if (!profile)
    return { text: `# The company\n${workspace.name}. Its profile has not been written yet.`, sources: [] }
  const { id, version_id: versionId, content } = profile
  // Nobody writes the whole anew who was given a part of it.
  const version = content.length > LONGEST ? '' : `Document ${id}, versionId ${versionId}:\n\n`
  const rest = `The rest is in the document ${id}.`
  return {
    text: `# The company: ${workspace.name}\n${version}${shortened(content, LONGEST, rest)}`,
    sources: [
      {
        kind: 'company_document',
        ref: `artifact:${profile.id}`,
        includedWhy: profile.title,
        state: 'current',
      },
    ],
  }
}
