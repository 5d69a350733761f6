import { openAsBlob } from 'node:fs'

const SEND_MS = 30 * 60_000

/** Puts a file where a service said to, without our key: it stands at somebody else's. False when that isn't certain. */
export async function sendFile(
  address: string,
  { path, type }: { path: string; type: string },
): Promise<boolean> {
  try {
    const answer = await fetch(address, {
      method: 'PUT',
      headers: { 'content-type': type },
      body: await openAsBlob(path, { type }),
      redirect: 'error',
      signal: AbortSignal.timeout(SEND_MS),
    })
    await answer.body?.cancel()
    return answer.ok
  } catch {
    return false
  }
}
