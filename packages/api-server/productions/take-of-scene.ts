import { generateMediaAction } from '@quorvane/operating-contracts'
import { replace } from '../decisions/propose.ts'
import type { Store, Touch } from '../store/store.ts'

/** What was asked for and still waits is bought neither beside a newer request nor for a scene that is gone. */
export function dropWaitingTake(
  store: Store,
  touch: Touch,
  workspaceId: string,
  { projectId, sceneId }: { projectId: string; sceneId: string },
) {
  const waiting = store.all<{ id: string; mission_id: string }>(
    `SELECT a.id, a.mission_id FROM actions a JOIN video_projects p ON p.run_id = a.mission_id
     WHERE p.id = ? AND a.type = ? AND a.status = 'Pending'
       AND a.payload ->> '$.request.studioProjectId' = p.id AND a.payload ->> '$.request.studioSceneId' = ?`,
    projectId,
    generateMediaAction.type,
    sceneId,
  )
  replace(store, touch, workspaceId, waiting)
}
