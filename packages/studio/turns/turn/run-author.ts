// Gives the design author what it can do in a project: render, copy from the founder's code, delete, read.
import {
  type AuthorRuntime,
  type CreatorInput,
  type CreatorResult,
  copyStudioRepositoryAsset,
  createStudioRepositoryTools,
  type RepositoryRow,
  type RepositoryRuntime,
  runNativeCreator,
} from '../../author/index.ts'
import { codebaseRootAvailability } from '../../codebases/availability.ts'
import { previewWorkspace } from '../../preview/preview-workspace.ts'
import { previewWorkspaceBoard } from '../../workspace/boards/board-capture.ts'
import { darkModeCheckFor } from '../../workspace/screens/color-modes.ts'
import { workspacePreviewSettings } from '../../workspace/screens/screen-frame.ts'
import { contextFilesOf } from '../context/context-files.ts'
import type { StudioWorkspace } from '../studio-workspace.ts'
import { deleteWorkspaceFile } from './delete-workspace-file.ts'
import type { AuthorRun } from './turn.ts'

/** The agent tools of this device, and the founder's code that they may read. */
export interface AuthorHost {
  runtime: AuthorRuntime & RepositoryRuntime
  /** Lets the run use the model keys of the workspace's account. */
  asAccount<T>(run: () => Promise<T>): Promise<T>
}

export const createAuthorRunner =
  (workspace: StudioWorkspace, { asAccount, runtime }: AuthorHost) =>
  async (input: CreatorInput, { accepted, medium, onEvent, theme }: AuthorRun): Promise<CreatorResult> => {
    const { host, workspaceStore: store } = workspace
    const { contextPacket, setId, signal, tokenContextPacket, workspaceRoot } = input
    if (tokenContextPacket === undefined) throw new Error('Token authority context is required')
    const screens = () => store.requireSet(setId).screens
    const compared = { ...(theme && { theme }), ...(accepted && { accepted }) }
    const cancellable = signal && { signal }
    const registered = () => registeredCode(workspace)
    return asAccount(() =>
      runNativeCreator(input, {
        runtime,
        onEvent,
        contextFiles: contextFilesOf({ markdown: contextPacket, tokens: tokenContextPacket }),
        designTemplates: host.resources.designTemplatesPath,
        repositoryTools: createStudioRepositoryTools(runtime, registered),
        copyRepositoryAsset: asset => copyStudioRepositoryAsset(runtime, registered, workspaceRoot, asset),
        deleteFile: async path => deleteWorkspaceFile(workspaceRoot, path),
        sessionDirectory: store.setPath(setId, 'native-author'),
        preview: ({ path, width, height, ...wishes }) =>
          previewWorkspace(
            {
              workspaceRoot,
              sourcePath: path,
              ...workspacePreviewSettings(workspaceRoot, path, medium, screens(), {
                ...(width && { width }),
                ...(height && { height }),
              }),
              vision: true,
              darkModeCheck: darkModeCheckFor(screens(), path),
              ...wishes,
              ...compared,
              ...cancellable,
            },
            host.execute,
          ),
        previewBoard: options =>
          previewWorkspaceBoard(
            { workspaceRoot, medium, existingScreens: screens(), ...options, ...compared, ...cancellable },
            { execute: host.execute },
          ),
      }),
    )
  }

/** The founder's codebases that are there at this moment. */
function registeredCode({ host, isCurrent, workspaceSlug }: StudioWorkspace): RepositoryRow[] {
  if (!isCurrent()) throw new Error('Workspace is no longer available to this session.')
  return host
    .codebases(workspaceSlug)
    .list()
    .flatMap(({ id, name, path }) => {
      const root = codebaseRootAvailability(path)
      return root.available ? [{ id, fullName: name, localPath: root.canonicalPath }] : []
    })
}
