// A large company's records take a while to be brought to a new version. That happens on a thread of its own, so that
// the server can say so in the window meanwhile.
import { closeSync, openSync, readSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import { MIGRATIONS } from './migrations.ts'

/** Less is done before a window would have opened. */
const LARGE = 30 * 1024 ** 2

/** Where SQLite keeps the version that we give a file. */
const VERSION_AT = 60

export function migratesLong(folder: string): boolean {
  const file = join(folder, 'records.sqlite')
  const { size } = statSync(file, { throwIfNoEntry: false }) ?? { size: 0 }
  if (size < LARGE) return false
  const version = Buffer.alloc(4)
  const handle = openSync(file, 'r')
  try {
    readSync(handle, version, 0, 4, VERSION_AT)
  } finally {
    closeSync(handle)
  }
  return version.readUInt32BE() < MIGRATIONS.length
}

export const migrateAside = (folder: string) =>
  new Promise<void>((resolve, reject) => {
    new Worker(new URL('./migrate.js', import.meta.url), { workerData: folder })
      .once('error', reject)
      .once('exit', () => resolve())
  })
