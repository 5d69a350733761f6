import { PROTECTED_ROOTS } from '../../workspace/tree/snapshot.ts'
import type { NativeCreatorDeps } from '../creator.ts'
import { normalizePath } from '../paths.ts'
import type { HostTool } from '../runtime.ts'
import { argumentsOf, inputSchema } from './arguments.ts'

export function assertWritablePath(path: string): void {
  if (path === '.' || PROTECTED_ROOTS.includes(path.split('/')[0]!))
    throw new Error(`${path} is a read-only Studio context path`)
}

export const deleteWorkspaceTool = ({ deleteFile, onEvent }: NativeCreatorDeps): HostTool => ({
  name: 'delete_workspace',
  description:
    'Delete one retired design source file, such as a duplicate screen; afterwards update pages.json and the imports that named it. Context and references are read-only, and folders cannot be deleted.',
  readOnly: false,
  inputSchema: inputSchema({ path: { type: 'string' } }, ['path']),
  async invoke(input) {
    const path = normalizePath(argumentsOf(input).path)
    assertWritablePath(path)
    if (!deleteFile) throw new Error('Workspace deletion is unavailable')
    const deleted = await deleteFile(path)
    onEvent({ type: 'workspace_changed', paths: [deleted.path] })
    return deleted
  },
})
