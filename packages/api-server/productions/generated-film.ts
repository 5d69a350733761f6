import type { Store } from '../store/store.ts'

/** Whether a model made this film, or a scene of it, however many cuts ago. */
export const isGeneratedFilm = (store: Store, workspaceId: string, mediaId: string): boolean =>
  store.get(
    `WITH RECURSIVE footage (id) AS (
       VALUES (?)
       UNION SELECT scene.value ->> 'selectedMediaId'
       FROM footage JOIN creative_renders r ON r.media_id = footage.id, json_each(r.document, '$.scenes') scene
     )
     SELECT 1 FROM generations WHERE workspace_id = ? AND media_id IN footage`,
    mediaId,
    workspaceId,
  ) !== undefined
