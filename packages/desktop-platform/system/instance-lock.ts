// The system gives up a database lock with the process that held it, however that ended, so no stale lock can stay.
import { mkdirSync, watch, watchFile, writeFileSync } from 'node:fs'
import path from 'node:path'
import Database from 'better-sqlite3'
import { setAside } from './damaged-file.ts'

const DAMAGED = new Set(['SQLITE_NOTADB', 'SQLITE_CORRUPT'])

/** None when another process holds it. */
function lockFile(file: string): Database.Database | null {
  const lock = new Database(file, { timeout: 0 })
  try {
    lock.exec('BEGIN EXCLUSIVE')
    return lock
  } catch (error) {
    lock.close()
    const { code = '' } = error as { code?: string }
    if (code === 'SQLITE_BUSY') return null
    if (!DAMAGED.has(code)) throw error
    setAside(file, 'The lock of the running application')
    return lockFile(file)
  }
}

export class InstanceLock {
  #lock: Database.Database | undefined
  #called = false

  /** False when another process holds the lock; that one hears of the first refusal of whoever wants a window. */
  take(folder: string, onSecondInstance: () => void, wantsWindow = true): boolean {
    if (this.#lock) return true
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    const bell = path.join(folder, 'second-launch')
    const lock = lockFile(path.join(folder, 'instance.lock'))
    if (!lock) {
      if (wantsWindow && !this.#called) writeFileSync(bell, String(process.pid))
      this.#called = true
      return false
    }
    this.#lock = lock
    writeFileSync(bell, '')
    let rung = 0
    const ring = () => {
      // One write is reported as several changes.
      if (Date.now() - rung < 500) return
      rung = Date.now()
      onSecondInstance()
    }
    try {
      watch(bell, { persistent: false }, ring)
    } catch {
      // Linux allows each founder so many watchers, and other programs may have taken them all.
      watchFile(bell, { persistent: false, interval: 1000 }, ring)
    }
    return true
  }
}
