// Streams whose items only say "read it again". Clients read anyway when they (re)connect, so there is nothing to
// resume.
import { z } from 'zod'
import { idOf } from '../store/record-id.ts'
import { inConversation, signedIn } from '../trpc.ts'
import { findWorkspaceById } from '../workspaces/workspace.ts'
import { changesFrom } from './changes-from.ts'

/**
 * Tells an open conversation that its mission changed. It starts from the newest change at the
 * time of subscribing, so nothing older is told.
 */
export const onMissionUpdate = inConversation.subscription(async function* ({
  ctx: { store, conversation },
  signal,
}) {
  const { id, workspace_id } = conversation
  const from = store.changes.latest(workspace_id)
  for await (const batch of changesFrom(store.changes, workspace_id, from, signal!)) {
    // One item a batch is enough, since the client reads everything again: of three changes to
    // this mission only the last one's seq goes out. A resync counts too, as what was missed may
    // have been about this mission.
    const last = batch.findLast(change => change.entity === 'resync' || change.id === id)
    if (last) yield { changed: 'mission' as const, seq: last.seq }
  }
})

export const onNotifications = signedIn
  .input(z.object({ workspaceIds: z.array(idOf('workspaces')).length(1) }))
  .subscription(async function* ({ ctx: { store, account }, input, signal }) {
    // The input takes a list of exactly one id, so the first element is there.
    const { id } = findWorkspaceById(store, account.id, input.workspaceIds[0]!)
    for await (const batch of changesFrom(store.changes, id, store.changes.latest(id), signal!))
      if (batch.some(({ entity }) => entity === 'resync' || entity === 'notification'))
        yield { changed: 'notification' as const }
  })
