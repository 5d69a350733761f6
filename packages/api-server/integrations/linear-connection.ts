import { z } from 'zod'
import type { Means } from '../means.ts'
import { Refusal } from '../refusal.ts'
import { canonicalJson, sha256 } from '../store/canonical-json.ts'
import type { Store } from '../store/store.ts'
import { inWorkspaceById } from '../trpc.ts'
import type { Look } from './checks.ts'
import {
  type ConnectionRow,
  checkOf,
  connectionRecord,
  connectionsOf,
  isUnchanged,
  putConnection,
  secretOf,
} from './connection.ts'
import { linearTeams } from './linear/linear-teams.ts'
import { noticeFor } from './notice.ts'
import { checkingOf, removalOf } from './only-connection.ts'
import type { LinearConnection } from './records.ts'

const KIND = 'linear'

function linearRecord(row: ConnectionRow): LinearConnection {
  const { organization, teams } = JSON.parse(row.configuration) as Pick<
    LinearConnection['metadata'],
    'organization' | 'teams'
  >
  return connectionRecord(KIND, row, { resourceIds: teams.map(team => team.id), organization, teams })
}

const look = ({ linearAddress }: Means, key: string) => linearTeams({ address: linearAddress, key })

/** Keeps a key with what it may read. */
const keep = (
  services: Means,
  workspaceId: string,
  key: string,
  { organization, teams }: Awaited<ReturnType<typeof look>>,
) =>
  putConnection(
    services,
    { workspace_id: workspaceId, kind: KIND, slug: KIND },
    {
      configuration: { organization: organization.name, teams },
      secret: key,
      revision: sha256(canonicalJson([organization.id, teams.map(team => team.id).sort()])),
      check: { at: services.store.now().toISOString(), error: null },
    },
  )

export const linearConnections = (store: Store, workspaceId: string) =>
  connectionsOf(store, workspaceId, KIND).map(linearRecord)

export const saveLinearConnection = inWorkspaceById
  .input(z.object({ key: z.string().trim().min(1).max(1000) }))
  .mutation(
    async ({ ctx, input: { key } }): Promise<LinearConnection> =>
      linearRecord(keep(ctx, ctx.workspace.id, key, await look(ctx, key))),
  )

export const checkLinear: Look = async (services, row) => {
  const key = secretOf(services, row)!
  const found = await look(services, key)
  // Disconnected or given another key meanwhile, it stays so.
  if (isUnchanged(services.store, row)) keep(services, row.workspace_id, key, found)
  return { at: services.store.now().toISOString(), error: null }
}

export const checkLinearConnection = checkingOf(KIND, checkLinear, linearRecord)
export const removeLinearConnection = removalOf(KIND)

/** Opens the connection for reading these teams; refused when it isn't the one that the founder looked at. */
export function linearAccess(
  services: Means,
  workspaceId: string,
  teamIds: readonly string[],
  seenRevision?: string,
) {
  const [row] = connectionsOf(services.store, workspaceId, KIND)
  if (!row || checkOf(row).refused)
    throw new Refusal('PRECONDITION_FAILED', 'Linear is not connected. Connect it in the settings first.')
  const { resourceIds } = linearRecord(row).metadata
  if ((seenRevision ?? row.revision) !== row.revision || teamIds.some(id => !resourceIds.includes(id)))
    throw new Refusal('CONFLICT', 'The Linear connection changed. Preview the issues again.')
  return {
    address: services.linearAddress,
    key: secretOf(services, row)!,
    notice: noticeFor(services, row),
    revision: row.revision,
  }
}
