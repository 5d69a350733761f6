import { generateMediaAction } from '@quorvane/operating-contracts'
import { withdrawQueued } from '../decisions/execution.ts'
import { replace } from '../decisions/propose.ts'
import type { Store, Touch } from '../store/store.ts'

interface Scene {
  projectId: string
  sceneId: string
}

const OF_SCENE = `type = '${generateMediaAction.type}'
  AND payload ->> '$.request.studioProjectId' = ? AND payload ->> '$.request.studioSceneId' = ?`

/** None for a film that the founder cuts by hand. */
const runOf = (store: Store, { projectId }: Scene) =>
  store.get<{ run_id: string | null }>('SELECT run_id FROM video_projects WHERE id = ?', projectId)!.run_id

/** What was asked for and still waits is bought neither beside a newer request nor for a scene that is gone. */
export function dropWaitingTake(store: Store, touch: Touch, workspaceId: string, scene: Scene) {
  const waiting = store.all<{ id: string; mission_id: string }>(
    `SELECT id, mission_id FROM actions WHERE mission_id = ? AND status = 'Pending' AND ${OF_SCENE}`,
    runOf(store, scene),
    scene.projectId,
    scene.sceneId,
  )
  replace(store, touch, workspaceId, waiting)
}

/** Nor is what an allowance let through, as long as it hasn't gone out. */
export function dropTakes(store: Store, touch: Touch, workspaceId: string, scene: Scene) {
  dropWaitingTake(store, touch, workspaceId, scene)
  const runId = runOf(store, scene)
  if (runId) withdrawQueued(store, touch, runId, OF_SCENE, scene.projectId, scene.sceneId)
}
