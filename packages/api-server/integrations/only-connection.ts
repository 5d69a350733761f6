// What the founder can ask of a service that a company is connected to once.
import { inWorkspaceById } from '../trpc.ts'
import { checkAgain, type Look } from './checks.ts'
import { type ConnectionRow, findConnection, removeConnection } from './connection.ts'

type Kind = ConnectionRow['kind']

/** Looks at it now, and answers how it stands then. */
export const checkingOf = <Connection>(
  kind: Kind,
  look: Look,
  recordOf: (row: ConnectionRow) => Connection,
) =>
  inWorkspaceById.mutation(async ({ ctx }): Promise<Connection> => {
    const find = () => findConnection(ctx.store, ctx.workspace.id, kind)
    await checkAgain(ctx, find(), look)
    return recordOf(find())
  })

export const removalOf = (kind: Kind) =>
  inWorkspaceById.mutation(({ ctx }): void =>
    removeConnection(ctx, findConnection(ctx.store, ctx.workspace.id, kind)),
  )
