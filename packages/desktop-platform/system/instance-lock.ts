// The system gives up a database lock with the process that held it, however that ended, so no stale lock can stay.
import { mkdirSync, watch, writeFileSync } from 'node:fs'
import path from 'node:path'
import Database from 'better-sqlite3'

export class InstanceLock {
  #lock: Database.Database | undefined
  #called = false

  /** False when another process holds the lock; that one hears of the first refusal of this process. */
  take(folder: string, onSecondInstance: () => void): boolean {
    if (this.#lock) return true
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    const bell = path.join(folder, 'second-launch')
    const lock = new Database(path.join(folder, 'instance.lock'), { timeout: 0 })
    try {
      lock.exec('BEGIN EXCLUSIVE')
    } catch (error) {
      lock.close()
      if ((error as { code?: string }).code !== 'SQLITE_BUSY') throw error
      if (!this.#called) writeFileSync(bell, String(process.pid))
      this.#called = true
      return false
    }
    this.#lock = lock
    writeFileSync(bell, '')
    let rung = 0
    watch(bell, { persistent: false }, () => {
      // One write is reported as several changes.
      if (Date.now() - rung < 500) return
      rung = Date.now()
      onSecondInstance()
    })
    return true
  }
}
