import { useMutation } from '@tanstack/react-query'
import { useRequest } from '../../data/request.ts'
import { useTRPC } from '../../lib/api.ts'
import { sendBytes } from '../../lib/media-files.ts'
import { useWorkspace } from '../../lib/workspace.tsx'

/** Uploads files one after the other and gives their media ids in that order; the first failure ends it. */
export function useScreenshotUpload() {
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const register = useMutation(useTRPC().uploadMedia.mutationOptions())
  const registerOnce = useRequest(register.mutateAsync)
  return async (files: readonly File[], signal?: AbortSignal): Promise<string[]> => {
    if (!workspaceSlug) throw new Error('No workspace selected')
    const ids: string[] = []
    for (const file of files) {
      const { key, mimeType } = await sendBytes(file, workspaceSlug, { signal })
      const title = file.name || 'Attachment'
      ids.push((await registerOnce({ workspaceSlug, title, storageKey: key, mimeType })).id)
    }
    return ids
  }
}
