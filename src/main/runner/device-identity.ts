import { readFile, rename } from 'node:fs/promises'
import path from 'node:path'
import { unlessMissing, writePrivateFile } from '../storage/atomic-file.ts'

/** The lasting id of this device, made at the first start. */
export async function readDeviceId(userData: string, randomId: () => string): Promise<string> {
  const file = path.join(userData, 'desktop-device-id')
  const saved = await unlessMissing(readFile(file, 'utf8'))
  if (saved !== null) {
    const known = saved.trim()
    if (/^[A-Za-z0-9-]{1,128}$/.test(known)) return known
    // A new name for this device costs nothing; a founder who can't start the application loses everything.
    const aside = `${file}.damaged-${Date.now()}`
    await rename(file, aside)
    console.warn(
      `[desktop] The name of this device was damaged. It is kept as ${aside}, and a new one is made.`,
    )
  }
  const id = randomId()
  await writePrivateFile(file, id)
  return id
}
