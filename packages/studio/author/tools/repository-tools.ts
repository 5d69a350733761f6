import { z } from 'zod'
import type { HostTool, RepositoryRuntime } from '../runtime.ts'
import { toolSchema } from '../tool-schema.ts'
import type { Repositories } from './repository-asset.ts'

/** Reads of the founder's registered code, always of what is registered at that moment. */
export const createStudioRepositoryTools = (
  runtime: RepositoryRuntime,
  repositories: Repositories,
): HostTool[] =>
  [
    runtime.listRepositories,
    runtime.listRepositoryFiles,
    runtime.readRepositoryFile,
    runtime.searchRepository,
  ].map(({ name, description, argsShape, handler }) => {
    const args = z.object(argsShape)
    return {
      name,
      description,
      readOnly: true,
      inputSchema: toolSchema(args),
      invoke: async input =>
        handler(args.parse(input), { workspaceId: '', ownerId: '', repositories: await repositories() }),
    }
  })
