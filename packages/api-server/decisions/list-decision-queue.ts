import { nameOf } from '../conversations/conversation.ts'
import { AWAITS_REVIEW, type DesignResult, LISTED_DESIGN, type ListedDesign } from '../designs/design-job.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { pendingActions } from './actions.ts'
import type { Executors } from './executor.ts'
import { openPrompts } from './prompts.ts'
import type { DesignReviewRow, QueueRow } from './records.ts'

/** Turns that stand still come first, then actions, then designs, each the longest waiting first. */
export const decisionQueue = (store: Store, workspaceId: string, executors?: Executors): QueueRow[] => [
  ...openPrompts(store, workspaceId).map(prompt => ({ kind: 'prompt' as const, prompt })),
  ...pendingActions(store, workspaceId, executors),
  ...designsToReview(store, workspaceId),
]

export const listDecisionQueue = inWorkspace.query(({ ctx: { store, executors, workspace } }) =>
  decisionQueue(store, workspace.id, executors),
)

type Row = ListedDesign & { mission_title: string | null; objective: string }

const designsToReview = (store: Store, workspaceId: string): DesignReviewRow[] =>
  store
    .all<Row>(
      `SELECT ${LISTED_DESIGN}, c.title AS mission_title, c.objective
       FROM design_jobs d JOIN conversations c ON c.id = d.mission_id
       WHERE d.workspace_id = ? AND ${AWAITS_REVIEW} ORDER BY d.asked`,
      workspaceId,
    )
    .map(job => {
      const { artifactId, versionId, contentHash } = JSON.parse(job.result!) as DesignResult
      return {
        kind: 'design',
        id: job.id,
        jobId: job.id,
        missionId: job.mission_id,
        missionTitle: nameOf({ title: job.mission_title, objective: job.objective }),
        title: job.title,
        artifactId,
        versionId,
        contentHash,
        createdAt: job.updated_at,
      }
    })
