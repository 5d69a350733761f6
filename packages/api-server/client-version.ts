import type { Context } from './context.ts'
import { Refusal } from './refusal.ts'

const numbers = (version: string) => /^(\d+)\.(\d+)\.(\d+)/.exec(version)?.slice(1).map(Number)

function isOlder(version: string, minimum: string): boolean {
  const have = numbers(version)
  const need = numbers(minimum)
  if (!need) return false
  if (!have) return true
  const difference = need.findIndex((part, index) => part !== have[index])
  return difference >= 0 && have[difference]! < need[difference]!
}

/** A browser gets its client from this server and is never too old; only the desktop names a version. */
export function requireCurrentClient({ client, minimumClientVersion }: Context) {
  if (client.name === 'desktop' && isOlder(client.version ?? '', minimumClientVersion))
    throw new Refusal(
      'PRECONDITION_FAILED',
      'This version of Quorvane is too old for the server. Update it to go on.',
      'CLIENT_UPDATE_REQUIRED',
    )
}
