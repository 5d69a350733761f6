import { type ApiAccess, createApiClient } from './api-client.ts'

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
