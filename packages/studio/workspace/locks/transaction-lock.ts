// A lock is a hard link: making it succeeds or fails at once, so the file system decides between processes and
// nobody waits. The file behind it names its owner, which is how a dead owner's lock is told from a live one's.
import { closeSync, fsyncSync, linkSync, openSync, unlinkSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { codeOf, quietly } from '../files/durable.ts'
import {
  capabilityName,
  type LockKind,
  type LockOwner,
  observedRegularFile,
  ownerTemplateName,
  readOwner,
  removeObserved,
  sameFile,
  sameOwner,
  thisOwner,
} from './lock-owner.ts'

export interface TransactionLock {
  path: string
  owner: LockOwner
  device: number
  inode: number
  capabilityPath: string
  capabilityDevice: number
  capabilityInode: number
}

/** Locks that this process really holds; one of its own that isn't here could not be removed at its release. */
const held = new Set<string>()

const holds = (path: string, owner: LockOwner): boolean => {
  const found = readOwner(path)
  return found !== undefined && sameOwner(found, owner)
}

/** Fails with the platform's name-exists error while anyone holds the lock. */
export function acquireQuorvaneLock(lockPath: string, kind: LockKind): TransactionLock {
  const owner = thisOwner(kind)
  const folder = dirname(lockPath)
  const template = join(folder, ownerTemplateName(owner))
  writeOwnerTemplate(template, owner)
  if (!observedRegularFile(template)) throw new Error('Quorvane lock owner template is not a regular file')
  if (!holds(template, owner)) throw new Error('Quorvane lock owner template changed identity')

  const capabilityPath = join(folder, capabilityName(owner))
  linkSync(template, capabilityPath)
  const capability = observedRegularFile(capabilityPath)
  if (!capability) {
    quietly(() => unlinkSync(capabilityPath))
    throw new Error('Quorvane lock temporary publication failed')
  }
  let linked = false
  try {
    linkLock(capabilityPath, lockPath, owner)
    linked = true
    const lock = observedRegularFile(lockPath)
    if (!lock) throw new Error('Quorvane lock publication failed')
    if (!holds(lockPath, owner)) throw new Error('Quorvane lock publication changed identity')
    held.add(lockPath)
    return {
      path: lockPath,
      owner,
      device: lock.device,
      inode: lock.inode,
      capabilityPath,
      capabilityDevice: capability.device,
      capabilityInode: capability.inode,
    }
  } catch (error) {
    if (linked) quietly(() => removeObserved(lockPath, capability))
    quietly(() => removeObserved(capabilityPath, capability))
    throw error
  }
}

function linkLock(capabilityPath: string, lockPath: string, owner: LockOwner): void {
  try {
    linkSync(capabilityPath, lockPath)
  } catch (error) {
    if (codeOf(error) !== 'EEXIST' || held.has(lockPath) || !holds(lockPath, owner)) throw error
    unlinkSync(lockPath)
    linkSync(capabilityPath, lockPath)
  }
}

function writeOwnerTemplate(path: string, owner: LockOwner): void {
  let descriptor: number
  try {
    descriptor = openSync(path, 'wx', 0o600)
  } catch (error) {
    if (codeOf(error) !== 'EEXIST') throw error
    if (!holds(path, owner)) throw new Error('Quorvane lock owner template conflict')
    return
  }
  try {
    writeFileSync(descriptor, JSON.stringify(owner))
    fsyncSync(descriptor)
  } catch (error) {
    // A partial template would refuse every later lock of this run.
    quietly(() => unlinkSync(path))
    throw error
  } finally {
    quietly(() => closeSync(descriptor))
  }
}

/** Leaves alone whatever is no longer provably this lock. */
export function releaseQuorvaneLock(lock: TransactionLock): void {
  held.delete(lock.path)
  const capability = { device: lock.capabilityDevice, inode: lock.capabilityInode }
  const isOwn = () =>
    sameFile(observedRegularFile(lock.path), lock) &&
    sameFile(observedRegularFile(lock.capabilityPath), capability)
  if (!sameFile({ ...capability, size: 0 }, lock) || !isOwn()) return
  if (!holds(lock.path, lock.owner) || !holds(lock.capabilityPath, lock.owner) || !isOwn()) return
  removeObserved(lock.path, lock)
  removeObserved(lock.capabilityPath, capability)
}

/** Runs a synchronous action under the lock `<path>.lock`; a held lock fails at once. */
export function withQuorvaneFileLock<T>(path: string, kind: LockKind, label: string, action: () => T): T {
  let lock: TransactionLock
  try {
    lock = acquireQuorvaneLock(`${path}.lock`, kind)
  } catch (error) {
    if (codeOf(error) === 'EEXIST') throw new Error(`${label} conflict`)
    throw error
  }
  try {
    return action()
  } finally {
    // The action's outcome stands. A release that could not prove its lock does nothing, so it gets a second try;
    // what is left after that is taken over by this process's next lock.
    quietly(() => releaseQuorvaneLock(lock))
    quietly(() => releaseQuorvaneLock(lock))
  }
}
