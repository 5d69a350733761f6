import { randomUUID } from 'node:crypto'
import { DAY_MS, type OperationPreparation, validateOperationArguments } from '@quorvane/operating-contracts'
import { ZodError, z } from 'zod'
import type { Services } from '../context.ts'
import { faultOf } from '../input-faults.ts'
import { findConnection } from '../integrations/connection.ts'
import { readCatalog } from '../integrations/tool-server/company-server.ts'
import { Refusal } from '../refusal.ts'
import { requireCurrent } from '../store/current.ts'
import { fieldOf, idOf } from '../store/record-id.ts'
import { inWorkspaceById } from '../trpc.ts'
import { definitionOf, findOperation, requireAvailable, targetOf } from './operation.ts'
import type { PreparedOperation } from './records.ts'
import { readTarget } from './target.ts'

/** Long enough to be approved after a few days off: the record is compared again before anything happens. */
const LIFETIME = 7 * DAY_MS

export const preparationInput = z.object({
  operationId: idOf('operations'),
  versionId: fieldOf('operations.version_id'),
  arguments: z.record(z.string(), z.unknown()),
})

export const prepareWorkspaceOperation = inWorkspaceById
  .input(preparationInput)
  .mutation(({ ctx, input }) => prepareOperation(ctx, ctx.workspace.id, input))

/** Reads the record that the operation would change, and keeps both for a proposal. Nothing is changed by it. */
export async function prepareOperation(
  services: Services,
  workspaceId: string,
  input: z.output<typeof preparationInput>,
): Promise<PreparedOperation> {
  const { store } = services
  const current = () => {
    const row = findOperation(store, workspaceId, input.operationId)
    requireCurrent(row.version_id, input.versionId)
    requireAvailable(store, row)
    return row
  }
  const before = current()
  const definition = definitionOf(before)
  const given = checkedArguments(definition.contract, input.arguments)
  await readCatalog(services, findConnection(store, workspaceId, 'company-mcp', before.connection_id))
  const target = await readTarget(
    services,
    workspaceId,
    targetOf(before),
    String(given[definition.contract.targetField]),
  )
  // The server may just have said that its contract is another one now.
  const row = current()
  const now = store.now()
  const document: OperationPreparation = {
    schemaVersion: 1,
    workspaceId,
    operationId: row.id,
    operationVersionId: row.version_id,
    definition,
    arguments: given,
    target,
    preparedAt: now.toISOString(),
    expiresAt: new Date(now.getTime() + LIFETIME).toISOString(),
  }
  const id = randomUUID()
  store.write(() => {
    store.run(
      'DELETE FROM operation_preparations WHERE workspace_id = ? AND expires_at < ?',
      workspaceId,
      document.preparedAt,
    )
    store.insert('operation_preparations', {
      id,
      workspace_id: workspaceId,
      version_id: randomUUID(),
      document: JSON.stringify(document),
      expires_at: document.expiresAt,
    })
  })
  return { preparationId: id, document }
}

function checkedArguments(...given: Parameters<typeof validateOperationArguments>) {
  try {
    return validateOperationArguments(...given)
  } catch (cause) {
    throw new Refusal('BAD_REQUEST', cause instanceof ZodError ? faultOf(cause) : (cause as Error).message)
  }
}
