import { rejectWaiting } from '../decisions/reject-waiting.ts'
import type { Follower } from '../happenings/happening.ts'
import { keepCuts } from './cuts.ts'
import type { CreativeRunRow } from './run.ts'
import { runRecord } from './run-record.ts'
import { pauseRun } from './runs.ts'
import { dropTakes } from './take-of-scene.ts'

export const productionFollower = {
  initiative: {
    abandoned(store, touch, { id }) {
      for (const run of store.all<CreativeRunRow>('SELECT * FROM creative_runs WHERE mission_id = ?', id)) {
        // A film that is there stays as it is.
        if (runRecord(store, run).state === 'ready') continue
        if (!run.paused) pauseRun(store, touch, run)
        rejectWaiting(store, touch, run.workspace_id, 'The initiative was closed.', 'mission_id = ?', run.id)
      }
    },
    // The film may be just what is told of its outcome.
    resolved: 'stays',
    // What was paused is resumed in its own room.
    reopened: 'stays',
  },
  video: {
    changed: (store, _, { id, workspace_id, before }) => keepCuts(store, workspace_id, id, before),
  },
  scene: {
    removed: (store, touch, { id: sceneId, workspace_id, projectId }) =>
      dropTakes(store, touch, workspace_id, { projectId, sceneId }),
  },
} satisfies Follower
