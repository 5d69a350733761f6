// What stands in `dist` is shared by all that runs from this clone. These locks end with their process, however it ends.
import { mkdirSync } from 'node:fs'
import path from 'node:path'
import { giveUp, root } from './prepare.mjs'

const LONGEST_BUILD_MS = 120_000

async function openLock(name, timeout) {
  const { default: Database } = await import('better-sqlite3')
  mkdirSync(path.join(root, '.cache'), { recursive: true })
  return new Database(path.join(root, '.cache', name), { timeout })
}

/** Two builds at once would write over each other's files. */
export async function waitForOtherBuilds() {
  const lock = await openLock('build.lock', LONGEST_BUILD_MS)
  lock.exec('BEGIN EXCLUSIVE')
  return lock
}

/** Forgotten, it would be closed. */
let inUse

/** Quorvane loads its parts when it first needs them: until it ends, no build may replace them. */
export async function keepParts() {
  inUse = await openLock('in-use.lock', LONGEST_BUILD_MS)
  inUse.exec('BEGIN; SELECT * FROM sqlite_schema')
}

/** Ends here while Quorvane runs from this clone; until the lock is closed, it doesn't start. */
export async function requireUnusedParts() {
  const lock = await openLock('in-use.lock', 0)
  try {
    lock.exec('BEGIN EXCLUSIVE')
  } catch (cause) {
    if (cause.code !== 'SQLITE_BUSY') throw cause
    giveUp('Quorvane is open in the version from before. Quit it, then try again.')
  }
  return lock
}
