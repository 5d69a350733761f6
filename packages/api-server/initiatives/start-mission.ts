import { z } from 'zod'
import { artifactIn } from '../artifacts/artifact-in.ts'
import { bugBuildOf } from '../cases/bug-build.ts'
import { type CaseRow, findCase, nameOfCase } from '../cases/case.ts'
import { openWorkOf } from '../cases/open-work.ts'
import { conversationById, isClosed } from '../conversations/conversation.ts'
import { addLink } from '../conversations/links.ts'
import { openConversation } from '../conversations/open-conversation.ts'
import type { LinkKind } from '../conversations/records.ts'
import { startOptions, text } from '../engine-input.ts'
import { SNAPSHOT } from '../insights/insight-snapshot.ts'
import { requireMedia } from '../media/attached.ts'
import { notFound, Refusal } from '../refusal.ts'
import { once } from '../store/once.ts'
import { idOf, madeId } from '../store/record-id.ts'
import type { Store, Touch } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { saveWork } from '../work/save-work.ts'
import { rememberWorkingDirectory } from '../workspaces/working-directories.ts'
import { HANDOFF } from './discussion-handoff.ts'

/** What an initiative can start from. */
const origin = z.object({
  discussionHandoffId: idOf('artifacts').optional(),
  /** The version of the brief that the founder read. */
  discussionHandoffVersionId: idOf('artifact_versions').optional(),
  measurementSnapshotId: idOf('artifacts').optional(),
  caseId: idOf('cases').optional(),
})

const startInput = z.object({
  objective: text,
  surface: z.literal('growth').optional(),
  /** The same request sent again starts no second initiative. */
  discussionRequestId: madeId.optional(),
  /** The founder begins alone: an agent reads the objective once the founder speaks to it. */
  withoutAgent: z.boolean().optional(),
  ...origin.shape,
  ...startOptions,
})

export const startMission = inWorkspace
  .input(startInput)
  .mutation(({ ctx: { store, workspace, account }, input }) =>
    store.write(touch =>
      once(store, workspace.id, 'startMission', { ...input, requestId: input.discussionRequestId }, () => {
        requireMedia(store, workspace.id, input.mediaIds)
        if (input.workingDirectory)
          rememberWorkingDirectory(store, touch, workspace.id, input.workingDirectory)
        const links = originLinks(store, workspace.id, input)
        const sessionId = openConversation(store, touch, {
          ...input,
          title: links.find(({ kind }) => kind === HANDOFF)?.title,
          workspaceId: workspace.id,
          userId: account.id,
          kind: input.surface ?? 'initiative',
          silent: input.withoutAgent,
        })
        for (const link of links) addLink(store, { id: sessionId, workspace_id: workspace.id }, link)
        if (input.caseId) {
          touch({ workspaceId: workspace.id, entity: 'case', id: input.caseId })
          takeAlong(store, touch, findCase(store, workspace.id, input.caseId), sessionId)
        }
        return { sessionId }
      }),
    ),
  )

/** What the case led to so far is what the initiative is for: planned anew, it would be there twice, and one never done. */
function takeAlong(store: Store, touch: Touch, from: CaseRow, missionId: string) {
  for (const work of openWorkOf(store, from).own) {
    const isPlanned = work.mission_id && (work.locked || !isClosed(conversationById(store, work.mission_id)))
    if (!isPlanned && !bugBuildOf(store, work)?.isOpen)
      saveWork(store, touch, { workspaceId: work.workspace_id, id: work.id, fields: { missionId } })
  }
}

function originLinks(store: Store, workspaceId: string, from: z.infer<typeof origin>) {
  const links: { kind: LinkKind; ref: string; title?: string }[] = []
  if (from.discussionHandoffId) {
    const brief = artifactIn(store, workspaceId, from.discussionHandoffId)
    if (!brief) throw notFound('brief')
    if (from.discussionHandoffVersionId && from.discussionHandoffVersionId !== brief.version_id)
      throw new Refusal(
        'CONFLICT',
        'This brief changed since you opened it. Open it again from its discussion.',
      )
    links.push({ kind: HANDOFF, ref: brief.id, title: brief.title })
  }
  if (from.measurementSnapshotId) {
    const snapshot = artifactIn(store, workspaceId, from.measurementSnapshotId)
    if (snapshot?.type !== SNAPSHOT) throw notFound('measurement')
    links.push({ kind: 'measurement', ref: snapshot.id, title: snapshot.title })
  }
  if (from.caseId)
    links.push({
      kind: 'support_case',
      ref: from.caseId,
      title: nameOfCase(store, findCase(store, workspaceId, from.caseId).id),
    })
  return links
}
