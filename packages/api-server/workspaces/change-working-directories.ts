import path from 'node:path'
import { z } from 'zod'
import { inWorkspace } from '../trpc.ts'
import { changeWorkingDirectory } from './working-directories.ts'

/** A folder lies on one of the founder's devices, which may write its paths in another way than this machine. */
const isWholePath = (folder: string) => path.posix.isAbsolute(folder) || /^(?:[a-z]:[\\/]|\\\\)/i.test(folder)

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
