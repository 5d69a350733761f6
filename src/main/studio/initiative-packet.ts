// What an initiative's design is made against: the company's words from the server, and the product's code from the
// initiative's working folder on this device.
import { createHash } from 'node:crypto'
import path from 'node:path'
import type { DesignJobContext } from '@quorvane/native-runtime'
import type { NativeRuntime } from '../runner/native-runtime.ts'
import type { StudioServices } from '../storage/workspace-studio.ts'

const sha256 = (text: string) => createHash('sha256').update(text).digest('hex')

export async function initiativePacket(
  { missionId, workspaceContext, workingDirectory }: DesignJobContext['initiativeContext'],
  { workspaceRoot, workspaceSlug, host }: StudioServices,
  runtime: NativeRuntime,
  privateFolders: readonly string[],
) {
  const folder = workingDirectory && path.resolve(workspaceRoot, workingDirectory)
  const closed =
    folder &&
    ((await runtime.privateFolderNotice(folder, privateFolders, workspaceRoot)) ??
      (await runtime.staleFolderNotice(workspaceRoot, folder)))
  const ignoredPaths: string[] = []
  const source =
    folder && !closed ? await runtime.readProductSource(folder, file => ignoredPaths.push(file)) : []
  const files = source.map(({ path: file, content }) => ({
    path: `repositories/${path.basename(folder!)}/${file}`,
    content,
    sha256: sha256(content),
  }))
  const hasOtherCode = !!closed || host.codebases(workspaceSlug).list().length > 0
  const packet = {
    missionId,
    workspaceContext: closed ? `${workspaceContext}\n\n${closed}` : workspaceContext,
    files,
    sourceOrigin: files.length ? 'working-folder' : hasOtherCode ? null : 'greenfield',
    sourcePaths: files.map(file => file.path),
    // A folder that can't be read at present doesn't say what it keeps closed.
    ...(files.length > 0 && { ignoredPaths }),
  }
  return { ...packet, packetHash: sha256(JSON.stringify(packet)) }
}
