import { z } from 'zod'
import { agentTool } from '../host-tools/agent-tool.ts'
import { ASSET_KINDS, findAssets } from './find-assets.ts'

const MOST = 50

export const readAssets = agentTool({
  name: 'read_assets',
  description:
    'Look through the company’s pictures, films and recordings: the newest ones, or those with a word in their title, description or tag. Their mediaId is what posts and videos take.',
  readOnly: true,
  input: z.object({
    search: z.string().trim().max(200).default(''),
    kind: z.enum(ASSET_KINDS).optional(),
  }),
  run({ services: { store }, conversation: { workspace_id: workspaceId } }, { search, kind }) {
    const found = findAssets(store, workspaceId, {
      ...(kind && { kinds: [kind] }),
      words: search ? [search] : [],
      limit: MOST + 1,
    })
    return {
      assets: found
        .slice(0, MOST)
        .map(({ description, ...asset }) => ({ ...asset, description: description?.slice(0, 200) })),
      ...(found.length > MOST && { more: 'There are older ones: search for a word.' }),
    }
  },
})
