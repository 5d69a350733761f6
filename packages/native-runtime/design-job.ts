import type { RunnerOffer } from '@quorvane/api-server'
import { z } from 'zod'
import { type ApiAccess, createApiClient } from './api-client.ts'
import type { Outcome, WorkContext } from './work-context.ts'

type Client = ReturnType<typeof createApiClient>
export type DesignJobContext = Awaited<ReturnType<Client['getRunnerDesignJob']['query']>>
export type DesignDelivery = Parameters<Client['deliverRunnerDesign']['mutate']>[0]['result']

/** What a design job needs to know, and how its result is handed in. */
export function createDesignJobApi(options: ApiAccess & { jobId: string; executionId: string }) {
  const { jobId, executionId } = options
  const client = createApiClient(options)
  return {
    context: () => client.getRunnerDesignJob.query({ jobId, executionId }),
    deliver: (result: DesignDelivery) => client.deliverRunnerDesign.mutate({ jobId, executionId, result }),
  }
}

export async function drawDesign(
  { jobId, attemptId: executionId }: { jobId: string; attemptId: string },
  { workspaceSlug }: RunnerOffer,
  { options, signal }: WorkContext,
): Promise<Outcome> {
  for await (const event of options.studio({ jobId, workspaceSlug }, { executionId, signal })) {
    if (event.type === 'terminated') return event.outcome
  }
  return { kind: 'failed', message: 'The design ended without a result.' }
}

const id = z.string().min(1).max(200)
const viewport = z.object({
  platform: z.enum(['mobile', 'tablet', 'desktop', 'web']),
  width: z.int().positive(),
  height: z.int().positive(),
})

/** A design that was handed off before, as far as a new one goes on from it. */
export const previousHandoffSchema = z.object({
  projectId: id,
  checkpoint: z.int().min(0),
  files: z.record(z.string(), z.object({ sha256: z.string().regex(/^[0-9a-f]{64}$/) })),
  /** JSON text: path to Base64. */
  sourceBundle: z.string(),
  screens: z.array(
    z.object({
      id,
      name: z.string(),
      sourcePath: z.string(),
      width: z.number(),
      height: z.number(),
      viewport: viewport.optional().catch(undefined),
    }),
  ),
})
export type PreviousHandoff = z.infer<typeof previousHandoffSchema>
