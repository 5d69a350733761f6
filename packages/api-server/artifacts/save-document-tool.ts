import { z } from 'zod'
import { type ConversationRow, hasFounderWritten } from '../conversations/conversation.ts'
import { addEvent } from '../conversations/events.ts'
import { addLink } from '../conversations/links.ts'
import { agentTool } from '../host-tools/agent-tool.ts'
import { rememberLeft, requireKnown } from '../host-tools/known-version.ts'
import { notFound, Refusal } from '../refusal.ts'
import { idOf } from '../store/record-id.ts'
import type { Store } from '../store/store.ts'
import { approvedFor } from '../work/approved-plan.ts'
import { onlyArtifact } from './artifact-in.ts'
import { type ArtifactRow, addVersion, createArtifact, TEXTS } from './save-artifact.ts'

export const saveDocument = agentTool({
  name: 'save_document',
  description:
    'Write a document that the founder can read in this conversation: a plan, notes, an analysis. To save a new version of an earlier one, name its artifactId, and the versionId of the text that you start from. The company has one profile: a new one is its next version.',
  input: z.object({
    artifactId: idOf('artifacts').optional(),
    versionId: idOf('artifact_versions')
      .optional()
      .describe('As it came with the text that you read, or with your last save.'),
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
    { artifactId, versionId, title, type, linkKind, content, reason },
  ) {
    const workspaceId = conversation.workspace_id
    const known = artifactId
      ? writtenText(store, workspaceId, artifactId)
      : type === 'company_profile' && onlyArtifact(store, workspaceId, type)
    if ((known ? known.type : type) === 'company_profile') requireFounder(store, conversation)
    if (known)
      requireKnown(store, conversation, { id: known.id, versionId: known.version_id }, versionId, () =>
        approvedFor(store, conversation, known.id)
          ? `“${known.title}” was changed since the founder approved it, and you work by what they approved. Write what you have to say into a document of your own.`
          : `“${known.title}” holds words that you don’t start from. Read it with read_document (artifactId ${known.id}), bring your change into what it says now, and save that with the versionId that comes with it.`,
      )
    const written = { title, content, reason, source: 'agent' } as const
    const saved = known
      ? addVersion(store, touch, known, written)
      : createArtifact(store, touch, workspaceId, { ...written, type })
    rememberLeft(store, conversation, { id: saved.artifactId, versionId: saved.versionId })
    const kind = linkKind ?? ((known ? known.type : type) === 'plan' ? 'plan_draft' : 'discussion_note')
    addLink(store, conversation, { kind, ref: saved.artifactId, title })
    addEvent(store, conversation, {
      type: 'artifact',
      title: `${known ? 'Updated' : 'Wrote'} ${title}`,
      resourceType: 'artifact',
      resourceId: saved.artifactId,
      metadata: { runId: run.id, result: { versionId: saved.versionId } },
    })
    return saved
  },
})

/**
 * Every agent takes the profile for true, so nobody changes it who may have read a stranger's letter while the founder
 * wasn't there.
 */
function requireFounder(store: Store, conversation: ConversationRow) {
  const { kind } = conversation
  // The intake is about the company; a Build works by itself on what was approved.
  if (kind !== 'setup' && (kind === 'build' || !hasFounderWritten(store, conversation)))
    throw new Refusal(
      'PRECONDITION_FAILED',
      'The founder decides what the company’s profile says. Tell them in your last message what should change, and why.',
    )
}

function writtenText(store: Store, workspaceId: string, id: string): ArtifactRow {
  const row = store.get<ArtifactRow>(
    `SELECT * FROM artifacts WHERE id = ? AND workspace_id = ? AND type IN ${TEXTS}`,
    id,
    workspaceId,
  )
  if (row) return row
  if (onlyArtifact(store, workspaceId, 'support_notes')?.id === id)
    throw new Refusal(
      'FORBIDDEN',
      'These notes are kept by the support agent, with save_support_notes, and by the founder, under Operations → CX notes.',
    )
  throw notFound('document')
}
