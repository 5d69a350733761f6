// Any program of this machine can listen on the server's port before the server does, and would be handed the
// founder's session. So both sides prove that they can read a key in the server's data folder. The proof names the
// port: one that was got from the real server elsewhere is worth nothing.
import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { replaceFile, setAside } from '../store/small-file.ts'

export type Side = 'server' | 'application' | 'page'

/** Where the server keeps its data on this system. */
export function dataFolder({ env, platform } = process): string {
  if (env.QUORVANE_DATA) return env.QUORVANE_DATA
  if (platform === 'darwin') return join(homedir(), 'Library/Application Support/Quorvane Server')
  if (platform === 'win32') return join(env.LOCALAPPDATA ?? homedir(), 'Quorvane Server')
  return join(env.XDG_DATA_HOME ?? join(homedir(), '.local/share'), 'quorvane-server')
}

export const keyFile = (folder: string) => join(folder, 'server-key')

/** None when there is none yet, or what stands there is no key. */
export function readKey(file: string): string | null {
  try {
    const key = readFileSync(file, 'utf8')
    return /^[0-9a-f]{64}$/.test(key) ? key : null
  } catch {
    return null
  }
}

export function openKey(folder: string): string {
  const file = keyFile(folder)
  const known = readKey(file)
  if (known) return known
  setAside(file, 'The key by which the application knows this server')
  const key = randomBytes(32).toString('hex')
  replaceFile(file, key)
  return key
}

export const proofOf = (key: string, side: Side, nonce: string, port: number) =>
  createHmac('sha256', key).update(`${side} ${port} ${nonce}`).digest('hex')

/**
 * A page in a browser can't read the key. It gets one of its own from the server that it came from, under a name by which
 * that finds it again.
 */
export const pageKey = (key: string, page: string, port: number) => proofOf(key, 'page', page, port)

export const proofToPage = (key: string, page: string, nonce: string, port: number) =>
  createHmac('sha256', pageKey(key, page, port))
    .update(nonce)
    .digest('hex')

export function isProof(proof: unknown, ...of: Parameters<typeof proofOf>): boolean {
  const expected = Buffer.from(proofOf(...of))
  const given = Buffer.from(String(proof))
  return given.length === expected.length && timingSafeEqual(given, expected)
}
