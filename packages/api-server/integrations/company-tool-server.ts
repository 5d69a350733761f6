import { z } from 'zod'
import { Refusal } from '../refusal.ts'
import { inWorkspaceById } from '../trpc.ts'
import type { CompanyMcpConnection } from './records.ts'

const later = () => new Refusal('PRECONDITION_FAILED', 'A tool server can’t be connected yet.')

export const getCompanyMcpConnection = inWorkspaceById.query((): CompanyMcpConnection | null => null)

export const saveCompanyMcpConnection = inWorkspaceById
  .input(
    z.object({
      url: z
        .string()
        .trim()
        .max(2000)
        .meta({ examples: ['http://127.0.0.1:1/mcp'] }),
      /** Left out, the saved one is kept as long as the address stays; null takes it away. */
      token: z.string().trim().min(1).max(8000).nullish(),
    }),
  )
  .mutation(async (): Promise<CompanyMcpConnection> => {
    throw later()
  })

export const checkCompanyMcpConnection = inWorkspaceById.mutation(async (): Promise<CompanyMcpConnection> => {
  throw later()
})

export const removeCompanyMcpConnection = inWorkspaceById.mutation((): void => {
  throw later()
})
