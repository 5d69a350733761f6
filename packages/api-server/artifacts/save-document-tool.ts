import { z } from 'zod'
import { addEvent } from '../conversations/events.ts'
import { addLink } from '../conversations/links.ts'
import { agentTool } from '../host-tools/agent-tool.ts'
import { notFound } from '../refusal.ts'
import { idOf } from '../store/record-id.ts'
import { addVersion, createArtifact, TEXTS } from './save-artifact.ts'

export const saveDocument = agentTool({
  name: 'save_document',
  description:
    'Write a document that the founder can read in this conversation: a plan, notes, an analysis. Name the artifactId of an earlier document to save a new version of it.',
  input: z.object({
    artifactId: idOf('artifacts').optional(),
    title: z.string().trim().min(1).max(300),
    type: z.enum(['document', 'plan', 'company_profile']).default('document'),
    linkKind: z.enum(['plan', 'plan_draft', 'discussion_note']).optional(),
    content: z.string().max(2_000_000).describe('The whole text, in Markdown.'),
    reason: z
      .string()
      .trim()
      .max(2000)
      .optional()
      .describe('What this version changes and why, in a sentence.'),
  }),
  run(
    { services: { store }, touch, run, conversation },
    { artifactId, title, type, linkKind, content, reason },
  ) {
    const workspaceId = conversation.workspace_id
    const known = artifactId
      ? store.get<{ type: string }>(
          `SELECT type FROM artifacts WHERE id = ? AND workspace_id = ? AND type IN ${TEXTS}`,
          artifactId,
          workspaceId,
        )
      : null
    if (artifactId && !known) throw notFound('document')
    const saved = artifactId
      ? addVersion(
          store,
          touch,
          { id: artifactId, workspace_id: workspaceId },
          { content, reason, source: 'agent' },
        )
      : createArtifact(store, touch, workspaceId, { title, type, content, reason, source: 'agent' })
    const kind = linkKind ?? ((known?.type ?? type) === 'plan' ? 'plan_draft' : 'discussion_note')
    addLink(store, conversation, { kind, ref: saved.artifactId, title })
    addEvent(store, conversation, {
      type: 'artifact',
      title: `${artifactId ? 'Updated' : 'Wrote'} ${title}`,
      resourceType: 'artifact',
      resourceId: saved.artifactId,
      metadata: { runId: run.id, result: { versionId: saved.versionId } },
    })
    return saved
  },
})
