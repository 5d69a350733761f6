import { z } from 'zod'
import { Refusal } from '../refusal.ts'
import { idOf } from '../store/record-id.ts'
import { inWorkspaceById } from '../trpc.ts'
import type { PostgresConnection } from './records.ts'

const later = () => new Refusal('PRECONDITION_FAILED', 'Databases can’t be connected yet.')

export const listPostgresConnections = inWorkspaceById.query((): PostgresConnection[] => [])

export const savePostgresConnection = inWorkspaceById
  .input(
    z.object({
      connectionId: idOf('connections').optional(),
      label: z.string().trim().min(1).max(160),
      /** postgres://user:password@host/database; may be left out to keep the saved one. */
      address: z
        .string()
        .trim()
        .max(4000)
        .meta({ examples: ['postgres://ada:secret@127.0.0.1:1/harbour'] })
        .optional(),
    }),
  )
  .mutation(async (): Promise<PostgresConnection> => {
    throw later()
  })

const one = z.object({ connectionId: idOf('connections') })

export const checkPostgresConnection = inWorkspaceById
  .input(one)
  .mutation(async (): Promise<PostgresConnection> => {
    throw later()
  })

export const removePostgresConnection = inWorkspaceById.input(one).mutation((): void => {
  throw later()
})
