// What an agent can do in Quorvane itself: write documents, plan, ask for designs, and propose. Whatever would
// reach the outside world is only proposed.
import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { addVersion, createArtifact } from '../artifacts/save-artifact.ts'
import type { ConversationRow } from '../conversations/conversation.ts'
import { addEvent } from '../conversations/events.ts'
import { addLink } from '../conversations/links.ts'
import { propose } from '../decisions/actions.ts'
import { notFound } from '../refusal.ts'
import type { Store, Touch } from '../store/store.ts'
import { saveWork } from '../work/plan.ts'

const json = z.record(z.string(), z.unknown())
const short = z.string().trim().min(1).max(300)

export const hostTools = [
  z.object({
    kind: z.literal('document'),
    /** Names a document of this workspace to save a new version of it. */
    artifactId: z.string().optional(),
    title: short,
    type: z.enum(['document', 'plan', 'company_profile']).default('document'),
    linkKind: z.enum(['plan', 'plan_draft', 'discussion_note', 'measurement']).default('plan_draft'),
    content: z.string().max(2_000_000),
  }),
  z.object({
    kind: z.literal('initiative'),
    title: short.optional(),
    summary: z.string().max(2000).optional(),
    nonGoals: z.array(z.string()).max(50).optional(),
    /** An agent moves its own work on; approving, resolving and abandoning are the founder's. */
    stage: z.enum(['Discovering', 'Proposed', 'Executing', 'Verifying', 'RollingOut']).optional(),
    closingReview: z
      .object({
        summary: z.string(),
        answers: z.array(z.object({ question: z.string(), status: z.string(), evidence: z.string() })),
        founderSteps: z.array(z.string()),
        artifactId: z.string(),
      })
      .optional(),
  }),
  z.object({ kind: z.literal('task'), taskId: z.string().optional(), fields: json }),
  z.object({
    kind: z.literal('propose'),
    type: z.string().min(1).max(100),
    risk: z.enum(['Spend', 'Critical', 'Authorize', 'Write', 'Draft', 'Read']),
    payload: json,
  }),
  z.object({
    kind: z.literal('design'),
    title: short,
    prompt: z.string().min(1).max(100_000),
    referenceContext: z.string().max(100_000).optional(),
    /** The design to go on from. */
    previousJobId: z.string().optional(),
  }),
  z.object({ kind: z.literal('intake-completed') }),
] as const
export type HostTool = z.infer<(typeof hostTools)[number]>

export function useHostTool(
  store: Store,
  touch: Touch,
  conversation: ConversationRow,
  tool: HostTool,
): unknown {
  const { id, workspace_id: workspaceId } = conversation
  const at = store.now().toISOString()
  switch (tool.kind) {
    case 'document': {
      const { artifactId, title, type, linkKind, content } = tool
      const known = artifactId
        ? store.get('SELECT 1 FROM artifacts WHERE id = ? AND workspace_id = ?', artifactId, workspaceId)
        : null
      if (artifactId && !known) throw notFound('document')
      const saved = artifactId
        ? addVersion(
            store,
            touch,
            { id: artifactId, workspace_id: workspaceId },
            { content, source: 'agent' },
          )
        : createArtifact(store, touch, workspaceId, { title, type, content, source: 'agent' })
      addLink(store, conversation, { kind: linkKind, ref: saved.artifactId, title })
      addEvent(store, conversation, {
        type: 'artifact',
        title: `${artifactId ? 'Updated' : 'Wrote'} ${title}`,
        resourceType: 'artifact',
        resourceId: saved.artifactId,
        metadata: { result: { versionId: saved.versionId } },
      })
      return saved
    }
    case 'initiative': {
      const { title, summary, nonGoals, stage, closingReview } = tool
      store.run(
        `UPDATE conversations SET title = ifnull(?, title), summary = ifnull(?, summary), stage = ifnull(?, stage),
           non_goals = ifnull(?, non_goals), closing_review = ifnull(?, closing_review) WHERE id = ?`,
        title ?? null,
        summary ?? null,
        stage ?? null,
        nonGoals ? JSON.stringify(nonGoals) : null,
        closingReview ? JSON.stringify(closingReview) : null,
        id,
      )
      if (closingReview)
        addEvent(store, conversation, {
          type: 'closing_review',
          title: 'Closing review',
          description: closingReview.summary,
          resourceType: 'closing_review',
          resourceId: closingReview.artifactId,
        })
      return
    }
    case 'task': {
      const missionId = conversation.initiative_id ?? id
      const known = tool.taskId
        ? store.get('SELECT 1 FROM work_items WHERE id = ? AND mission_id = ?', tool.taskId, missionId)
        : null
      if (tool.taskId && !known) throw notFound('task')
      const taskId = tool.taskId ?? randomUUID()
      saveWork(store, touch, { workspace_id: workspaceId, mission_id: missionId }, taskId, tool.fields)
      return { taskId }
    }
    case 'propose':
      return { actionId: propose(store, touch, workspaceId, conversation.initiative_id ?? id, tool) }
    case 'design': {
      const jobId = randomUUID()
      const previous = tool.previousJobId
        ? store.get('SELECT 1 FROM design_jobs WHERE id = ? AND mission_id = ?', tool.previousJobId, id)
        : null
      if (tool.previousJobId && !previous) throw notFound('design')
      store.insert('design_jobs', {
        id: jobId,
        workspace_id: workspaceId,
        mission_id: id,
        title: tool.title,
        prompt: tool.prompt,
        reference_context: tool.referenceContext,
        previous_job_id: tool.previousJobId,
        status: 'queued',
        created_at: at,
        updated_at: at,
      })
      touch({ workspaceId, entity: 'mission', id, work: jobId })
      return { jobId }
    }
    case 'intake-completed':
      store.run(
        'UPDATE conversations SET intake_completed_at = ifnull(intake_completed_at, ?) WHERE id = ?',
        at,
        id,
      )
      if (conversation.kind === 'setup')
        store.run(
          'UPDATE workspaces SET setup_completed_at = ifnull(setup_completed_at, ?) WHERE id = ?',
          at,
          workspaceId,
        )
      touch({ workspaceId, entity: 'workspace', id: workspaceId })
      return
  }
}
