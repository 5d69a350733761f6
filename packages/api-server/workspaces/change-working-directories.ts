import { isWholePath } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { inWorkspace } from '../trpc.ts'
import { changeWorkingDirectory } from './working-directories.ts'

/** One folder at a time, so that two windows, or an agent's new folder, never undo each other's change. */
export const changeWorkingDirectories = inWorkspace
  .input(
    z.object({
      change: z.enum(['add', 'remove', 'prefer']),
      folder: z
        .string()
        .trim()
        .max(4096)
        .refine(isWholePath, 'Give the folder’s whole path, such as /Users/ada/code/shop.')
        .meta({ examples: ['/code/shop'] }),
    }),
  )
  .mutation(({ ctx: { store, workspace }, input: { change, folder } }): void =>
    store.write(touch => changeWorkingDirectory(store, touch, workspace.id, change, folder)),
  )
