import { useMutation } from '@tanstack/react-query'
import { useTRPC } from '../../lib/api.ts'
import { NO_CONNECTION } from '../../lib/errors.ts'
import { API_URL } from '../../lib/server-address.ts'
import { useWorkspace } from '../../lib/workspace.tsx'

export const mediaSrc = (mediaId: string) => `${API_URL}/media/${mediaId}`

/** Sends the bytes of one file; the answer names them for the procedure that makes them a record. */
export async function sendBytes(
  file: File,
  workspaceSlug: string,
  signal?: AbortSignal,
): Promise<{ key: string; mimeType: string }> {
  const form = new FormData()
  form.set('file', file, file.name)
  form.set('kind', 'media')
  form.set('workspaceSlug', workspaceSlug)
  const request = { method: 'POST', body: form, credentials: 'include', signal: signal ?? null } as const
  const answer = await fetch(`${API_URL}/upload`, request).catch(cause => {
    if (signal?.aborted) throw signal.reason
    throw new Error(NO_CONNECTION, { cause })
  })
  if (answer.ok) return answer.json()
  const reason: unknown = await answer.json().then(
    body => body?.error,
    () => null,
  )
  throw new Error(typeof reason === 'string' && reason ? reason : `Upload failed (${answer.status})`)
}

/** Uploads files one after the other and gives their media ids in that order; the first failure ends it. */
export function useScreenshotUpload() {
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const register = useMutation(useTRPC().uploadMedia.mutationOptions())
  return async (files: readonly File[], signal?: AbortSignal): Promise<string[]> => {
    if (!workspaceSlug) throw new Error('No workspace selected')
    const ids: string[] = []
    for (const file of files) {
      const { key, mimeType } = await sendBytes(file, workspaceSlug, signal)
      const title = file.name || 'Attachment'
      ids.push((await register.mutateAsync({ workspaceSlug, title, storageKey: key, mimeType })).id)
    }
    return ids
  }
}
