import { openAsBlob } from 'node:fs'

const SEND_MS = 30 * 60_000

/** Puts a file where a service said to, without our key: it stands at somebody else's. False when that isn't certain. */
export async function sendFile(
  address: string,
  { path, type }: { path: string; type: string },
): Promise<boolean> {
  const body = await openAsBlob(path, { type })
  const answer = await fetch(address, {
    method: 'PUT',
    headers: { 'content-type': type },
    body,
    redirect: 'error',
    signal: AbortSignal.timeout(SEND_MS),
  }).catch(() => null)
  await answer?.body?.cancel()
  return answer?.ok === true
}
