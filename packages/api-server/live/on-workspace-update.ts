/*
 * Streams a workspace's changes to one client, each under an id made of its sequence number and
 * the workspace's id. A client that hands back its last id goes on after it; one without an id
 * starts at the newest change.
 */
import { tracked } from '@trpc/server'
import { z } from 'zod'
import { madeId } from '../store/record-id.ts'
import { inWorkspace } from '../trpc.ts'
import { changesFrom } from './changes-from.ts'
import type { WorkspaceChange } from './records.ts'

const lastEventId = madeId.nullish()

/** Every change of the workspace, from the last one that the client applied on. */
export const onWorkspaceUpdate = inWorkspace.input(z.object({ lastEventId })).subscription(async function* ({
  ctx: { store, workspace },
  input,
  signal,
}) {
  const idOf = (seq: number) => `${seq}.${workspace.id}`
  const { changes } = store
  let from = changes.latest(workspace.id)
  if (input.lastEventId) {
    const [seq, workspaceId] = input.lastEventId.split('.')
    // An id of another workspace, or one without a workspace part such as "1", becomes NaN, which
    // the client hears as a resync.
    from = workspaceId === workspace.id ? Number(seq) : Number.NaN
  } else {
    const connected: WorkspaceChange = { entity: 'connected', id: null, missionId: null }
    yield tracked(idOf(from), connected)
  }
  for await (const batch of changesFrom(changes, workspace.id, from, signal!))
    for (const { seq, ...change } of batch) yield tracked(idOf(seq), change as WorkspaceChange)
})
