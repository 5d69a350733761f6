import type { Store } from '../store/store.ts'

export interface FoundAsset {
  mediaId: string
  title: string
  description: string | null
  /** The label that a paid film was asked for with. */
  tag: string | null
  mimeType: string
  bytes: number
  /** Of a film; null where it doesn't tell. */
  seconds: number | null
  createdAt: string
}

export const ASSET_KINDS = ['image', 'video', 'audio'] as const
type AssetKind = (typeof ASSET_KINDS)[number]

interface Wanted {
  kinds?: readonly AssetKind[]
  /** One of them in its title, description or tag is enough; without any, all are wanted. */
  words?: string[]
  /** Left out for all of them. */
  limit?: number
}

/** The newest assets of the library that fit. */
export function findAssets(
  store: Store,
  workspaceId: string,
  { kinds = ASSET_KINDS, words = [], limit = -1 }: Wanted,
): FoundAsset[] {
  const searched = JSON.stringify(words)
  return store.all<FoundAsset>(
    `SELECT m.id AS mediaId, m.title, m.description, json_extract(a.payload, '$.request.campaignLabel') AS tag,
       m.mime_type AS mimeType, u.bytes, u.seconds, m.created_at AS createdAt
     FROM media m JOIN uploads u ON u.key = m.storage_key
       LEFT JOIN generations g ON g.media_id = m.id LEFT JOIN actions a ON a.id = g.action_id
     WHERE m.workspace_id = ? AND substr(m.mime_type, 1, 5) IN (SELECT value FROM json_each(?))
       AND (? = '[]' OR EXISTS (SELECT 1 FROM json_each(?) WHERE
         instr(folded(concat_ws(' ', m.title, m.description, tag)), folded(value))))
     ORDER BY m.rowid DESC LIMIT ?`,
    workspaceId,
    JSON.stringify(kinds),
    searched,
    searched,
    limit,
  )
}
