// A paid video on its way: the action that the founder decides, and what became of it at fal.
import { generateMediaAction } from '@quorvane/operating-contracts'
import type { z } from 'zod'
import type { ActionStatus } from '../decisions/records.ts'
import type { FalJob } from '../integrations/fal/fal-jobs.ts'
import type { Store } from '../store/store.ts'
import type { CreativeGeneration, JobProgress } from './records.ts'

/**
 * The three job fields are null while the request is `submitting` and are written together once
 * fal answers; `jobOf` sees a job only when all of them are there.
 */
export interface GenerationRow {
  action_id: string
  workspace_id: string
  state: JobProgress
  request_id: string | null
  status_url: string | null
  response_url: string | null
  error: string | null
  media_id: string | null
  /** Since when fal lets nobody ask for it. */
  shut_out_since: string | null
}

/** fal took it on, and has more to tell. */
export const UNDER_WAY_AT_FAL = `state IN ('queued', 'running', 'saving')`

export type GenerationPayload = z.output<typeof generateMediaAction.payload>

/**
 * `state`, `error` and `media_id` come from a left join, so they are null for an action without a
 * generation row, such as one that still waits for a decision.
 */
interface ListedRow {
  id: string
  action_hash: string
  created_at: string
  payload: string
  status: ActionStatus
  result_summary: string | null
  state: JobProgress | null
  error: string | null
  media_id: string | null
  unconfirmed_execution_id: string | null
}

/** All of a workspace, or those of one video project or production; the newest first. */
export function generationsOf(
  store: Store,
  workspaceId: string,
  { projectId = null, runId = null }: { projectId?: string | null; runId?: string | null } = {},
): CreativeGeneration[] {
  // Each filter is passed twice: as null it makes its own condition true, otherwise it is
  // compared. Without either, the whole workspace is listed.
  return store
    .all<ListedRow>(
      `SELECT a.id, a.action_hash, a.created_at, a.payload, a.status, a.result_summary,
         g.state, g.error, g.media_id, e.id AS unconfirmed_execution_id
       FROM actions a LEFT JOIN generations g ON g.action_id = a.id
         LEFT JOIN executions e ON e.action_id = a.id AND e.state = 'unconfirmed'
       WHERE a.workspace_id = ? AND a.type = ?
         AND (? IS NULL OR json_extract(a.payload, '$.request.studioProjectId') = ?)
         AND (? IS NULL OR a.mission_id = ?)
       ORDER BY a.rowid DESC`,
      workspaceId,
      generateMediaAction.type,
      projectId,
      projectId,
      runId,
      runId,
    )
    .map(row => {
      const { request, quote } = JSON.parse(row.payload) as GenerationPayload
      // Progress wins over the status of the action. The two differ in case: `Failed` is an action
      // without a row, `failed` a generation. Both fall back to the result summary when no error
      // was stored.
      const state = row.state ?? row.status
      return {
        id: row.id,
        actionHash: row.action_hash,
        createdAt: row.created_at,
        request,
        quote,
        state,
        error: row.error ?? (state.toLowerCase() === 'failed' ? row.result_summary : null),
        mediaId: row.media_id,
        missionId: request.missionId ?? null,
        unconfirmedExecutionId: row.unconfirmed_execution_id,
      }
    })
}

/**
 * `Approved` is an action status and covers the time before the row exists. `uncertain` doesn't
 * count as under way, although the follower still asks for such films at a slower pace.
 */
const UNDER_WAY: CreativeGeneration['state'][] = ['Approved', 'submitting', 'queued', 'running', 'saving']
export const isUnderWay = ({ state }: Pick<CreativeGeneration, 'state'>) => UNDER_WAY.includes(state)

export const findGeneration = (store: Store, actionId: string) =>
  store.get<GenerationRow>('SELECT * FROM generations WHERE action_id = ?', actionId)

/** Where fal tells of it; null before it took the request on. */
export const jobOf = (row: GenerationRow): FalJob | null =>
  row.request_id && row.status_url && row.response_url
    ? { requestId: row.request_id, statusUrl: row.status_url, responseUrl: row.response_url }
    : null

/**
 * Leaving out `error` clears an earlier one, so a look that goes well also takes the old trouble
 * away.
 */
export function setProgress(store: Store, actionId: string, state: JobProgress, error: string | null = null) {
  store.run('UPDATE generations SET state = ?, error = ? WHERE action_id = ?', state, error, actionId)
}
