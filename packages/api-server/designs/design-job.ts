import type { About } from '../conversations/about.ts'
import { conversationById } from '../conversations/conversation.ts'
import type { MissionLink } from '../conversations/records.ts'
import { settle } from '../notifications/notify.ts'
import type { JsonObject } from '../records.ts'
import type { Store, Touch } from '../store/store.ts'
import { touchConversation } from '../turns/touch-conversation.ts'

export interface DesignResult {
  projectId: string
  checkpoint: number
  artifactId: string
  versionId: string
  contentHash: string
}

export interface DesignJobRow {
  id: string
  workspace_id: string
  mission_id: string
  title: string
  prompt: string
  reference_context: string | null
  previous_job_id: string | null
  status: 'queued' | 'running' | 'review' | 'approved' | 'failed'
  summary: string | null
  failure: string | null
  project_id: string | null
  /** `DesignResult` as JSON: the hand-off itself is the document that it names. */
  result: string | null
  device_id: string | null
  /** The latest time that a device took it up: whoever had it before has no say in this one. */
  attempt_id: string | null
  /** Its place among all requests; one that is tried again is the newest. */
  asked: number
  created_at: string
  updated_at: string
}

export const nextPlace = (store: Store) =>
  store.get<{ place: number }>('SELECT ifnull(max(asked), 0) + 1 AS place FROM design_jobs')!.place

export const jobById = (store: Store, id: string) =>
  store.get<DesignJobRow>('SELECT * FROM design_jobs WHERE id = ?', id)!

export function touchDesign(store: Store, touch: Touch, job: DesignJobRow) {
  store.run('UPDATE design_jobs SET updated_at = ? WHERE id = ?', store.now().toISOString(), job.id)
  touchConversation(store, touch, conversationById(store, job.mission_id))
}

/** What the device delivered, as it did: fonts and renders may take megabytes. */
export function handoffOf(store: Store, { result }: Pick<DesignJobRow, 'result'>): JsonObject | null {
  if (!result) return null
  const { content } = store.get<{ content: string }>(
    'SELECT content FROM artifact_versions WHERE id = ?',
    (JSON.parse(result) as DesignResult).versionId,
  )!
  return JSON.parse(content) as JsonObject
}

export const aboutDesign = ({ id, title }: Pick<DesignJobRow, 'id' | 'title'>): About => ({
  kind: 'design',
  id,
  name: title,
})

/** A line of the initiative's stream that leads to this very version. */
export const openedAs = ({ artifactId, versionId }: DesignResult) => ({
  resourceType: 'artifact',
  resourceId: artifactId,
  metadata: { result: { versionId } },
})

/** A design as lists show it. */
export type ListedDesign = Pick<
  DesignJobRow,
  'id' | 'mission_id' | 'title' | 'status' | 'summary' | 'project_id' | 'result' | 'created_at' | 'updated_at'
>
export const LISTED_DESIGN =
  'd.id, d.mission_id, d.title, d.status, d.summary, d.project_id, d.result, d.created_at, d.updated_at'

/** Newest first. */
export const approvedDesigns = (store: Store, initiativeId: string): ListedDesign[] =>
  store.all(
    `SELECT ${LISTED_DESIGN} FROM design_jobs d WHERE d.mission_id = ? AND d.status = 'approved' ORDER BY d.asked DESC`,
    initiativeId,
  )

/** Whether one design goes on from the other, by as many steps as it took: it holds what was delivered before. */
export const goesOnFrom = (store: Store, { id }: { id: string }, earlierId: string) =>
  !!store.get(
    `WITH RECURSIVE before (id) AS (
       SELECT previous_job_id FROM design_jobs WHERE id = ?
       UNION SELECT d.previous_job_id FROM design_jobs d JOIN before USING (id))
     SELECT 1 FROM before WHERE id = ?`,
    id,
    earlierId,
  )

/** A newer request took its place before it was approved; for a query that calls the design `d`. */
export const IS_REPLACED = `d.status IN ('queued', 'running', 'review')
  AND EXISTS (SELECT 1 FROM design_jobs newer WHERE newer.mission_id = d.mission_id AND newer.asked > d.asked)`

/** Only the newest design of an initiative that goes on is asked about; for a query that calls the design `d`. */
export const AWAITS_REVIEW = `d.status = 'review'
  AND EXISTS (SELECT 1 FROM conversations i WHERE i.id = d.mission_id AND i.stage NOT IN ('Resolved', 'Abandoned'))
  AND NOT (${IS_REPLACED})`

/** A newer request takes the place of whatever waits for the founder's look. */
export function replaceWaiting(store: Store, touch: Touch, initiative: { id: string; workspace_id: string }) {
  const { id: missionId, workspace_id: workspaceId } = initiative
  const waiting = store.all<{ id: string }>(
    `SELECT d.id FROM design_jobs d WHERE d.mission_id = ? AND ${AWAITS_REVIEW}`,
    missionId,
  )
  if (!waiting.length) return
  settle(store, touch, workspaceId, ...waiting.map(job => job.id))
  touch({ workspaceId, entity: 'action', missionId })
}

/** Rooms show a design request as a link of its initiative. */
export const designLink = (job: ListedDesign): MissionLink => ({
  ref: job.id,
  kind: 'design_request',
  title: job.title,
  metadata: {
    status: job.status,
    summary: job.summary,
    projectId: job.project_id,
    result: job.result ? JSON.parse(job.result) : null,
  },
})
