import { NO_CONNECTION } from './errors.ts'
import { fetchOwn } from './own-server.ts'
import { API_URL } from './server-address.ts'

export const mediaSrc = (mediaId: string) => `${API_URL}/media/${encodeURIComponent(mediaId)}`

/**
 * Sends the bytes of one file; the answer names them for the procedure that makes them a record. `failed` is said of a
 * refusal without a reason.
 */
export async function sendBytes(
  file: File,
  workspaceSlug: string,
  { signal, failed }: { signal?: AbortSignal | undefined; failed?: string } = {},
): Promise<{ key: string; mimeType: string }> {
  const form = new FormData()
  form.set('file', file, file.name)
  form.set('kind', 'media')
  form.set('workspaceSlug', workspaceSlug)
  const request = { method: 'POST', body: form, credentials: 'include', signal: signal ?? null } as const
  const answer = await fetchOwn(`${API_URL}/upload`, request).catch(cause => {
    if (signal?.aborted) throw signal.reason
    throw new Error(NO_CONNECTION, { cause })
  })
  if (answer.ok) return answer.json()
  const reason: unknown = await answer.json().then(
    body => body?.error,
    () => null,
  )
  throw new Error(
    typeof reason === 'string' && reason ? reason : (failed ?? `Upload failed (${answer.status})`),
  )
}
