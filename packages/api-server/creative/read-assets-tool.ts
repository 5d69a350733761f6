import { z } from 'zod'
import { agentTool } from '../host-tools/agent-tool.ts'
import { GO_ON, partOf } from '../host-tools/list-parts.ts'
import { correctedCuts } from '../productions/renders.ts'
import { idOf } from '../store/record-id.ts'
import { ASSET_KINDS, findAssets } from './find-assets.ts'

const MOST = 50

export const readAssets = agentTool({
  name: 'read_assets',
  description:
    'Look through the company’s pictures, films and recordings: the newest first, or those with a word in their title, description or tag. Their mediaId is what posts and videos take. Only the founder adds files: with “+ Add files” under Assets, which stands in no sidebar: “Assets” in the search field at the top leads there. They can also attach pictures to a message; sound comes only with “Import media” in a video’s manual editor.',
  readOnly: true,
  input: z.object({
    search: z.string().trim().max(200).default(''),
    kind: z.enum(ASSET_KINDS).optional(),
    after: idOf('media').optional().describe(GO_ON),
  }),
  run({ services: { store }, conversation: { workspace_id: workspaceId } }, { search, kind, after }) {
    const found = findAssets(store, workspaceId, {
      ...(kind && { kinds: [kind] }),
      words: search ? [search] : [],
    })
    const { part, ...more } = partOf(found, { idOf: asset => asset.mediaId, after, most: MOST })
    const corrected = correctedCuts(
      store,
      workspaceId,
      part.map(({ mediaId }) => mediaId),
    )
    return {
      ...more,
      assets: part.map(({ description, ...asset }) => ({
        ...asset,
        description: description?.slice(0, 200),
        // It has the same title, and may show what the founder had taken out.
        replacedBy: corrected.get(asset.mediaId),
      })),
    }
  },
})
