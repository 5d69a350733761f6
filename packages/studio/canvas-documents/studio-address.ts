// Addresses of a project's files: quorvane-studio://<set id>/<path>.
import { isPlainPath } from '../workspace/store/contained-path.ts'
import { SET_ID } from '../workspace/store/identifiers.ts'

export const WORKSPACE_PROTOCOL_SCHEME = 'quorvane-studio'

export const projectOrigin = (setId: string) => `${WORKSPACE_PROTOCOL_SCHEME}://${setId}`

/**
 * Path and query are ignored, but user, password or port make the address foreign. Null covers
 * both an unparsable address and a host that is no set id.
 */
export function workspaceSetIdFromUrl(address: string): string | null {
  if (!URL.canParse(address)) return null
  const { protocol, username, password, port, hostname } = new URL(address)
  const plain = protocol === `${WORKSPACE_PROTOCOL_SCHEME}:` && !username && !password && !port
  return plain && SET_ID.test(hostname) ? hostname : null
}

/** Pages ask for "site.css?v=3" to get past a cache; on the disk it is one file. */
export const withoutQuery = (address: string) => address.replace(/[?#].*$/s, '')

/**
 * Matched on the raw text, because URL parsing would resolve dot segments before isPlainPath could
 * see them. A query or fragment makes the match fail.
 */
const ASSET_ADDRESS = new RegExp(`^${WORKSPACE_PROTOCOL_SCHEME}://([^/?#]+)/([^?#]*)$`)

function decoded(path: string): string {
  try {
    return decodeURIComponent(path)
  } catch {
    throw new Error('Invalid committed asset path')
  }
}

export function parseCommittedAssetUrl(address: string): { setId: string; path: string } {
  const [, setId, rawPath] = ASSET_ADDRESS.exec(address) ?? []
  if (!setId || rawPath === undefined || !SET_ID.test(setId)) throw new Error('Invalid committed asset URL')
  const path = decoded(rawPath)
  // Checked after decoding, so an escaped slash or %00 is judged as the character it stands for.
  if (!isPlainPath(path) || path.includes('\0')) throw new Error('Invalid committed asset path')
  return { setId, path }
}
