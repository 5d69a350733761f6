import type { Store } from '../store/store.ts'

/**
 * Whether a model made this film, or a scene of it, however many cuts ago. A take of its production that never came to
 * the library may have been fetched from fal by hand.
 */
export const isGeneratedFilm = (store: Store, workspaceId: string, mediaId: string): boolean =>
  store.get(
    `WITH RECURSIVE footage (id) AS (
       VALUES (?)
       UNION SELECT scene.value ->> 'selectedMediaId'
       FROM footage JOIN creative_renders r ON r.media_id = footage.id, json_each(r.document, '$.scenes') scene
     )
     SELECT 1 FROM generations WHERE workspace_id = ? AND media_id IN footage
     UNION ALL SELECT 1 FROM creative_renders r JOIN actions a ON a.mission_id = r.run_id
         JOIN generations g ON g.action_id = a.id
       WHERE r.media_id IN footage AND g.media_id IS NULL AND g.state <> 'failed'`,
    mediaId,
    workspaceId,
  ) !== undefined
