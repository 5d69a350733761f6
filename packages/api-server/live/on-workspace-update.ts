import { tracked } from '@trpc/server'
import { z } from 'zod'
import { inWorkspace } from '../trpc.ts'
import { changesFrom } from './changes-from.ts'
import type { WorkspaceChange } from './records.ts'

const lastEventId = z.string().nullish()

/** Every change of the workspace, from the last one that the client applied on. */
export const onWorkspaceUpdate = inWorkspace.input(z.object({ lastEventId })).subscription(async function* ({
  ctx: { store, workspace },
  input,
  signal,
}) {
  const idOf = (seq: number) => `${seq}.${workspace.id}`
  const nothing = { id: null, missionId: null }
  const [seq, workspaceId] = input.lastEventId?.split('.') ?? []
  const { changes } = store
  let from = Number(seq)
  if (workspaceId !== workspace.id || !changes.holds(workspace.id, from)) {
    from = changes.latest(workspace.id)
    const entity = input.lastEventId ? 'resync' : 'connected'
    yield tracked(idOf(from), { entity, ...nothing } as WorkspaceChange)
  }
  for await (const { seq, ...change } of changesFrom(changes, workspace.id, from, signal!))
    yield tracked(idOf(seq), change as WorkspaceChange)
})
