// postgres://user:password@host:port/database?sslmode=… as every provider shows it. Read here and not by the
// database's client, which would follow options of the address that name files of this machine.
import { isIP } from 'node:net'
import { Refusal } from '../../refusal.ts'

export interface DatabaseAddress {
  host: string
  port: number
  database: string
  user: string
  password: string
  /** "open": encrypted, but whoever answers is believed; only where the address asks for it. */
  encryption: 'none' | 'open' | 'verified'
}

const ENCRYPTION: Record<string, DatabaseAddress['encryption']> = {
  disable: 'none',
  'no-verify': 'open',
  require: 'open',
  'verify-ca': 'verified',
  'verify-full': 'verified',
}

const isLoopback = (host: string) =>
  host === 'localhost' || host === '::1' || (isIP(host) === 4 && host.startsWith('127.'))

export function parseAddress(text: string): DatabaseAddress {
  const url = /^postgres(ql)?:/.test(text) && URL.canParse(text) ? new URL(text) : null
  const parts = url && decoded(url)
  if (!parts?.host || !parts.user || !parts.database)
    throw new Refusal('BAD_REQUEST', 'Enter the address as postgres://user:password@host/database.')
  const asked = url?.searchParams.get('sslmode')
  return {
    ...parts,
    port: Number(url?.port || 5432),
    encryption: ENCRYPTION[asked ?? ''] ?? (isLoopback(parts.host) ? 'none' : 'verified'),
  }
}

function decoded({ hostname, pathname, username, password }: URL) {
  try {
    return {
      host: decodeURIComponent(hostname).replace(/^\[|\]$/g, ''),
      database: decodeURIComponent(pathname.slice(1)),
      user: decodeURIComponent(username),
      password: decodeURIComponent(password),
    }
  } catch {
    return null
  }
}
