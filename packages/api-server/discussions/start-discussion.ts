import { z } from 'zod'
import { openConversation } from '../conversations/open-conversation.ts'
import { engine, mediaIds, model, text } from '../engine-input.ts'
import { requireMedia } from '../media/attached.ts'
import { SLUGS } from '../operating-documents/baseline/baseline.ts'
import { once } from '../store/once.ts'
import { madeId } from '../store/record-id.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { guidanceOf } from '../turns/given/operating-documents.ts'

export const discussionTitle = z.string().trim().min(1, 'Give this discussion a name.').max(160)

/** What a template lays on the table before the founder speaks. */
const TEMPLATES = {
  working_agreements: (store: Store, workspaceId: string) =>
    [
      'The founder wants to go through how agents work in this company. This is in force for them now:',
      ...guidanceOf(store, workspaceId, SLUGS).texts,
      'That is all that is in force. The founder says:',
    ].join('\n\n'),
}

export const startWorkspaceDiscussion = inWorkspace
  .input(
    z.object({
      title: discussionTitle,
      openingMessage: text,
      template: z.literal('working_agreements').optional(),
      engine: engine.optional(),
      model: model.optional(),
      mediaIds,
      requestId: madeId,
    }),
  )
  .mutation(({ ctx: { store, workspace, account }, input }): { sessionId: string } =>
    store.write(touch =>
      once(store, workspace.id, 'startWorkspaceDiscussion', input, () => {
        requireMedia(store, workspace.id, input.mediaIds)
        const { title, openingMessage: objective, template, engine, model, mediaIds } = input
        const sessionId = openConversation(store, touch, {
          workspaceId: workspace.id,
          userId: account.id,
          kind: 'discussion',
          title,
          objective,
          engine,
          model,
          mediaIds,
          foreword: template && TEMPLATES[template](store, workspace.id),
        })
        return { sessionId }
      }),
    ),
  )
