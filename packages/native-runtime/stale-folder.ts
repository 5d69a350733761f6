import { stat } from 'node:fs/promises'
import path from 'node:path'

/** What an agent turn should be told when the folder it was given is no longer there; none when all is well. */
export async function staleFolderNotice(workspaceRoot: string, workingFolder: string | undefined) {
  if (!workingFolder) return null
  const folder = path.resolve(workspaceRoot, workingFolder)
  const exists = await stat(folder).then(
    info => info.isDirectory(),
    () => false,
  )
  return exists
    ? null
    : `The working folder ${folder} is no longer on this device. Choose another one before changing files.`
}
