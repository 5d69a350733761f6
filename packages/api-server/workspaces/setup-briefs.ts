// What a setup conversation found should be built for the company's own source: briefs, and the Builds that the
// founder started from them.
import { z } from 'zod'
import { createArtifact } from '../artifacts/save-artifact.ts'
import { buildStatus, LATEST_RUN } from '../builds/build-status.ts'
import type { BuildStatus } from '../builds/records.ts'
import { startBuild } from '../builds/start-build.ts'
import { findConversationIn, isClosed } from '../conversations/conversation.ts'
import { addEvent } from '../conversations/events.ts'
import { addLink } from '../conversations/links.ts'
import { misleadingIn } from '../decisions/misleading.ts'
import { engine, model } from '../engine-input.ts'
import { agentTool } from '../host-tools/agent-tool.ts'
import { notFound, Refusal } from '../refusal.ts'
import { once } from '../store/once.ts'
import { idOf, madeId } from '../store/record-id.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { touchConversation } from '../turns/touch-conversation.ts'
import type { WorkspaceSetup } from './records.ts'

const BRIEF = 'workspace_setup_brief'
const BUILD = 'workspace_setup_build'
/** Where the company's own source is connected: Settings open only once the setup is finished. */
const connectRoute = (isSetUp: boolean) =>
  `${isSetUp ? '/settings/integrations' : '/connect'}?open=company-mcp`

export const saveSetupBrief = agentTool({
  name: 'save_setup_brief',
  description:
    'Put a brief before the founder for a Build that gives Quorvane access to something of the company’s own, such as its bookings or support cases. The founder reads it beside this conversation, under Details → Setup, and may start the Build there. That one is told how Quorvane connects, and else sees only the brief. Correct a brief with save_document: a second one stands beside it.',
  input: z.object({
    title: z.string().trim().min(1).max(160),
    capability: z.string().trim().min(1).max(100).describe('What the company gains, such as “support”.'),
    brief: z.string().trim().min(1).max(200_000).describe('All that the Build needs to know, in Markdown.'),
  }),
  run({ services: { store }, touch, conversation }, { title, capability, brief }) {
    const type = 'document'
    const saved = createArtifact(store, touch, conversation.workspace_id, {
      title,
      type,
      content: brief,
      source: 'agent',
    })
    addLink(store, conversation, { kind: BRIEF, ref: saved.artifactId, title, metadata: { capability } })
    addEvent(store, conversation, {
      type: 'artifact',
      title: `Wrote ${title}`,
      resourceType: 'artifact',
      resourceId: saved.artifactId,
    })
    return saved
  },
})

export const setupBriefs = (store: Store, conversationId: string): WorkspaceSetup['briefs'] =>
  store.all(
    `SELECT a.id AS artifactId, a.version_id AS versionId, a.title, v.content AS brief,
       json_extract(l.metadata, '$.capability') AS capability
     FROM links l JOIN artifacts a ON a.id = l.ref JOIN artifact_versions v ON v.id = a.version_id
     WHERE l.conversation_id = ? AND l.kind = '${BRIEF}' ORDER BY l.rowid`,
    conversationId,
  )

const STATUS: Record<BuildStatus, string> = {
  WAITING: 'Active',
  BUILDING: 'Active',
  AWAITING_INPUT: 'AwaitingInput',
  READY_FOR_REVIEW: 'Resolved',
  STOPPED: 'Cancelled',
  FAILED: 'Failed',
  COMPLETED: 'Resolved',
  CANCELLED: 'Cancelled',
}

export const setupBuilds = (
  store: Store,
  conversationId: string,
  isSetUp: boolean,
): WorkspaceSetup['builds'] =>
  store
    .all<{ id: string; title: string } & Parameters<typeof buildStatus>[0]>(
      `SELECT own.id, l.title, own.completed_at, own.cancelled_at, ${LATEST_RUN} FROM links l JOIN conversations b ON b.id = l.ref
         JOIN builds own ON own.id = b.id
       WHERE l.conversation_id = ? AND l.kind = '${BUILD}' ORDER BY l.rowid`,
      conversationId,
    )
    .map(({ id, title, ...build }) => ({
      id,
      title,
      status: STATUS[buildStatus(build)],
      route: connectRoute(isSetUp),
    }))

export const startWorkspaceSetupBuild = inWorkspace
  .input(
    z.object({
      missionId: idOf('conversations'),
      capability: z.string().max(100),
      briefArtifactId: idOf('artifacts'),
      /** The version that the founder read. */
      briefVersionId: idOf('artifact_versions'),
      workingDirectory: z.string().max(4096),
      engine,
      model,
      requestId: madeId,
    }),
  )
  .mutation(({ ctx, input }): { sessionId: string } => {
    const { store, account, workspace } = ctx
    return store.write(touch =>
      once(store, workspace.id, 'startWorkspaceSetupBuild', input, () => {
        const talk = findConversationIn(store, workspace, input.missionId)
        const brief = setupBriefs(store, talk.id).find(
          ({ artifactId, capability }) =>
            artifactId === input.briefArtifactId && capability === input.capability,
        )
        if (!brief) throw notFound('brief')
        if (isClosed(talk)) throw new Refusal('CONFLICT', 'This conversation is closed.')
        if (brief.versionId !== input.briefVersionId)
          throw new Refusal('CONFLICT', 'This brief changed since you opened it. Review it again.')
        const misleading = misleadingIn(brief.brief)
        if (misleading)
          throw new Refusal(
            'BAD_REQUEST',
            `This brief holds characters that can’t be seen, and its Build would read them: “${misleading}”. Ask for it without them.`,
          )
        const sessionId = startBuild(ctx, touch, {
          workspaceId: workspace.id,
          accountId: account.id,
          title: brief.title,
          objective: brief.brief,
          initiative: null,
          taskId: null,
          engine: input.engine,
          model: input.model,
          workingDirectory: input.workingDirectory,
        })
        addLink(store, talk, { kind: BUILD, ref: sessionId, title: brief.title })
        touchConversation(store, touch, talk)
        return { sessionId }
      }),
    )
  })
