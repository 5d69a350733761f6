import { shortened } from '../../text.ts'
import type { GivenSource } from './given-source.ts'

const LONGEST = 30_000

export const companyProfile: GivenSource = (store, { workspace_id }) => {
  const workspace = store.get<{ name: string }>('SELECT name FROM workspaces WHERE id = ?', workspace_id)!
  const profile = store.get<{ id: string; title: string; content: string }>(
    `SELECT a.id, a.title, v.content FROM artifacts a JOIN artifact_versions v ON v.id = a.version_id
     WHERE a.workspace_id = ? AND a.type = 'company_profile' ORDER BY a.rowid DESC LIMIT 1`,
    workspace_id,
  )
  if (!profile)
    return { text: `# The company\n${workspace.name}. Its profile has not been written yet.`, sources: [] }
  const rest = `The rest is in the document ${profile.id}.`
  return {
    text: `# The company: ${workspace.name}\n${shortened(profile.content, LONGEST, rest)}`,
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
