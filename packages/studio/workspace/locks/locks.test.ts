/*
 * Checks how locks are taken, released and reclaimed, on real files in temporary folders. The
 * first two tests go through the lock functions of this process and look at which names are left
 * in the folder. The later ones write lock files by hand, run the reclaiming once over the root
 * and ask whether the file still exists. Whether an owner counts as dead rests on real process
 * ids: that of a child that has already ended, and that of the test process itself.
 */
import { spawnSync } from 'node:child_process'
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder, writeFiles } from '../testing/project.ts'
import { reclaimDeadQuorvaneTransactionLocks } from './reclaim.ts'
import { acquireQuorvaneLock, releaseQuorvaneLock, withQuorvaneFileLock } from './transaction-lock.ts'

/**
 * Only the name `set.json.lock` is derived from this path, so `set.json` itself need not exist.
 */
const lockIn = (folder: string, action: () => void) =>
  withQuorvaneFileLock(join(folder, 'set.json'), 'project-manifest', 'Workspace checkpoint', action)

test('a held lock fails at once, and only its owner template stays afterwards', () => {
  const folder = temporaryFolder()
  // The second round meets the template that the first one left and uses it again, since process,
  // session and kind are the same; a new one each time would leave two names at the end.
  for (let round = 0; round < 2; round++) {
    lockIn(folder, () => {
      const held = readdirSync(folder)
      // The template, the capability and the lock: three hard links to one inode.
      expect(held).toHaveLength(3)
      // The inner attempt has already linked a capability of its own when the lock's name turns
      // out to be taken; the next line shows that it removes that again.
      expect(() => lockIn(folder, () => {})).toThrow(new Error('Workspace checkpoint conflict'))
      expect(readdirSync(folder)).toEqual(held)
    })
    expect(readdirSync(folder)).toEqual([expect.stringMatching(/^\.quorvane-lock-owner-project-manifest-/)])
  }
})

test('leaves a lock alone that is no longer its own', () => {
  const folder = temporaryFolder()
  const lock = acquireQuorvaneLock(join(folder, 'a.lock'), 'project-manifest')
  renameSync(lock.path, join(folder, 'moved'))
  // The copy names the right owner but has another inode, so reading the record alone would take
  // it for the lock. The release stops before it deletes anything, which is why the capability
  // stays too.
  writeFileSync(lock.path, readFileSync(join(folder, 'moved')))
  releaseQuorvaneLock(lock)
  expect([existsSync(lock.path), existsSync(lock.capabilityPath)]).toEqual([true, true])
})

const SESSION = '0f8fad5b-d9cb-469f-a165-70867728950e'
/**
 * `spawnSync` returns once the child has ended, so no process has this id unless the system hands
 * it out again.
 */
const DEAD = spawnSync('true').pid

const owner = (kind: string, pid: number) =>
  `{"schemaVersion":1,"owner":"quorvane-desktop","pid":${pid},"session":"${SESSION}","kind":"${kind}"}`
const manifest = (pid: number) => owner('project-manifest', pid)
const template = (pid: number) => `.quorvane-lock-owner-project-manifest-${pid}-${SESSION}`
const capability = (pid: number) => `.quorvane-lock-tmp-project-manifest-${pid}-${SESSION}-${SESSION}`
const shadow = owner('design-system-shadow', DEAD)

// Each row changes one condition. A capability that names process 1 stays although its record
// names the dead one, because name and record have to agree.
test.each<[string, string, string, 'goes' | 'stays']>([
  ["a dead process's lock", 'sets/set-a/set.json.lock', manifest(DEAD), 'goes'],
  ["a live process's lock", 'sets/set-a/set.json.lock', manifest(process.pid), 'stays'],
  ['an empty lock of an old release', 'sets/set-a/set.json.lock', '', 'goes'],
  ['a lock of another kind', 'sets/set-a/set.json.lock', shadow, 'stays'],
  [
    'a record with a further key',
    'sets/set-a/set.json.lock',
    manifest(DEAD).replace('{', '{"a":1,'),
    'stays',
  ],
  ["a dead process's owner template", `sets/set-a/${template(DEAD)}`, manifest(DEAD), 'goes'],
  ["a dead process's capability", `sets/set-a/${capability(DEAD)}`, manifest(DEAD), 'goes'],
  ["a live process's capability", `sets/set-a/${capability(process.pid)}`, manifest(process.pid), 'stays'],
  ['a capability that names another process', `sets/set-a/${capability(1)}`, manifest(DEAD), 'stays'],
  ['a lock outside a project', 'sets/other/set.json.lock', manifest(DEAD), 'stays'],
  ['an empty design-system lock', 'design-systems/acme/catalog.json.lock', '', 'stays'],
  [
    'a design-system head',
    'design-systems/acme/head-transactions.lock',
    owner('design-system-head', DEAD),
    'goes',
  ],
  [
    'a journal lock',
    'design-systems/acme/journals/a.json.lock',
    owner('design-system-journal', DEAD),
    'goes',
  ],
  ['a shadow revision', 'design-systems/acme/shadows/B/revisions/1.json.lock', shadow, 'goes'],
])('when a store opens, %s', (_, path, contents, fate) => {
  const root = temporaryFolder()
  writeFiles(root, { [path]: contents })
  reclaimDeadQuorvaneTransactionLocks(root)
  expect(existsSync(join(root, path)) ? 'stays' : 'goes').toBe(fate)
})

test('does not enter linked folders', () => {
  const root = temporaryFolder()
  // This lock would go if the link were followed, as its owner is dead and its folder is named
  // like a set.
  writeFiles(root, { 'elsewhere/set-a/set.json.lock': manifest(DEAD) })
  mkdirSync(join(root, 'studio'))
  symlinkSync(join(root, 'elsewhere'), join(root, 'studio', 'sets'))
  reclaimDeadQuorvaneTransactionLocks(join(root, 'studio'))
  expect(existsSync(join(root, 'elsewhere/set-a/set.json.lock'))).toBe(true)
})
