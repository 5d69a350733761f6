import { generateMediaAction } from '@quorvane/operating-contracts'
import { withdrawQueued } from '../decisions/execution.ts'
import { replace } from '../decisions/propose.ts'
import type { Store, Touch } from '../store/store.ts'

interface Scene {
  projectId: string
  sceneId: string
}

/** Also of a film that the founder cuts by hand, which belongs to no production. */
const OF_SCENE = `workspace_id = ? AND type = '${generateMediaAction.type}'
  AND payload ->> '$.request.studioProjectId' = ? AND payload ->> '$.request.studioSceneId' = ?`

/** What was asked for and still waits is bought neither beside a newer request nor for a scene that is gone. */
export function dropWaitingTake(
  store: Store,
  touch: Touch,
  workspaceId: string,
  { projectId, sceneId }: Scene,
) {
  const waiting = store.all<{ id: string; mission_id: string | null }>(
    `SELECT id, mission_id FROM actions WHERE status = 'Pending' AND ${OF_SCENE}`,
    workspaceId,
    projectId,
    sceneId,
  )
  replace(store, touch, workspaceId, waiting)
}

/** Nor is what was approved, as long as it hasn't gone out. */
export function dropTakes(store: Store, touch: Touch, workspaceId: string, scene: Scene) {
  dropWaitingTake(store, touch, workspaceId, scene)
  withdrawQueued(store, touch, OF_SCENE, workspaceId, scene.projectId, scene.sceneId)
}
