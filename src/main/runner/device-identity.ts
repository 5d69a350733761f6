import { readFile } from 'node:fs/promises'
import path from 'node:path'
import { unlessMissing, writePrivateFile } from '../storage/atomic-file.ts'

/** The lasting id of this device, made at the first start. */
export async function readDeviceId(userData: string, randomId: () => string): Promise<string> {
  const file = path.join(userData, 'desktop-device-id')
  const saved = await unlessMissing(readFile(file, 'utf8'))
  const id = saved === null ? randomId() : saved.trim()
  if (!/^[A-Za-z0-9-]{1,128}$/.test(id)) throw new Error('Local device identity is invalid.')
  if (saved === null) await writePrivateFile(file, id)
  return id
}
