import { execFileSync } from 'node:child_process'
import {
  mkdirSync,
  readdirSync,
  readFileSync,
  realpathSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder, writeFiles } from '../testing/project.ts'
import { SafeFilesystemError } from './confinement.ts'
import { nodeSafeFilesystemOperations as node } from './operations.ts'
import { createSafeFilesystem, safeFilesystem } from './safe-filesystem.ts'

/** A root reached through a linked folder, which is allowed, with every kind of entry in it. */
function exampleRoot() {
  // On a Mac it lies behind a link itself.
  const folder = realpathSync(temporaryFolder())
  writeFiles(folder, {
    'real/root/four': 'four',
    'real/root/empty': '',
    'real/root/..dots': 'in',
    'real/out': 'secret',
  })
  const real = join(folder, 'real', 'root')
  symlinkSync(join(folder, 'real'), join(folder, 'linked'))
  symlinkSync(real, join(folder, 'root-link'))
  symlinkSync(join(folder, 'real', 'out'), join(real, 'link'))
  symlinkSync(join(folder, 'real'), join(real, 'linked-folder'))
  execFileSync('mkfifo', [join(real, 'pipe')])
  return { folder, real, root: join(folder, 'linked', 'root') }
}

const read = (root: string, path: string, maxBytes = 4) =>
  safeFilesystem.readFile({ root, path: join(root, path), maxBytes, label: 'It' })

test('reads regular files inside the root up to the bound', () => {
  const { root, real } = exampleRoot()
  expect(read(root, 'four').bytes.toString()).toBe('four')
  expect(read(root, 'empty', 0).bytes).toHaveLength(0)
  expect(read(root, '..dots').bytes.toString()).toBe('in')
  const byCanonicalPath = safeFilesystem.readFile({
    root,
    path: join(real, 'four'),
    maxBytes: 4,
    label: 'It',
  })
  expect(byCanonicalPath.canonicalPath).toBe(join(real, 'four'))
})

test.each([
  ['', 'It escapes its filesystem root'],
  ['../out', 'It escapes its filesystem root'],
  ['missing', 'It is unavailable'],
  ['missing/file', 'It parent is unavailable'],
  ['four/file', 'It parent is not a directory'],
  ['linked-folder/out', 'It parent contains a symlink'],
  ['link', 'It is a symlink'],
  ['pipe', 'It is not a regular file'],
])('refuses to read "%s"', (path, message) => {
  const { root } = exampleRoot()
  expect(() => read(root, path)).toThrow(new SafeFilesystemError(message))
})

test('refuses large files, links as roots and senseless bounds', () => {
  const { folder, root } = exampleRoot()
  expect(() => read(root, 'four', 3)).toThrow('It exceeds its byte limit')
  expect(() => read(join(folder, 'root-link'), 'four')).toThrow('Filesystem root is a symlink')
  expect(() => read(join(folder, 'nowhere'), 'four')).toThrow('Filesystem root is unavailable')
  expect(() => read(root, 'four', 0.5)).toThrow('Filesystem byte bound is invalid')
})

test('notices a file that changes while it is read or written', () => {
  const { root } = exampleRoot()
  const path = join(root, 'four')
  const whileReading = createSafeFilesystem({
    ...node,
    read: (...parameters) => {
      writeFileSync(path, 'more')
      return node.read(...parameters)
    },
  })
  expect(() => whileReading.readFile({ root, path, maxBytes: 9, label: 'It' })).toThrow(
    'It changed during read',
  )
  const whileWriting = createSafeFilesystem({
    ...node,
    fsync: descriptor => {
      node.fsync(descriptor)
      writeFileSync(path, 'theirs')
    },
  })
  const bytes = Buffer.from('mine')
  expect(() => whileWriting.atomicWrite({ root, path, bytes, maxBytes: 9, label: 'It' })).toThrow(
    'It changed before write',
  )
  expect(readFileSync(path, 'utf8')).toBe('theirs')
  expect(readdirSync(root).filter(name => name.endsWith('.tmp'))).toEqual([])
})

test('writes only over the version that the caller expects', () => {
  const { root } = exampleRoot()
  const write = (
    path: string,
    text: string,
    expectedVersion?: Parameters<typeof safeFilesystem.atomicWrite>[0]['expectedVersion'],
  ) =>
    safeFilesystem.atomicWrite({
      root,
      path: join(root, path),
      bytes: Buffer.from(text),
      maxBytes: 9,
      label: 'It',
      ...(expectedVersion !== undefined && { expectedVersion }),
    })
  const { version } = read(root, 'four')
  expect(() => write('four', 'x', null)).toThrow('It changed before write')
  expect(read(root, 'four').bytes.toString()).toBe('four')
  write('four', 'five', version)
  expect(() => write('four', 'six', version)).toThrow('It changed before write')
  expect(() => write('four', 'much too long')).toThrow('It exceeds its byte limit')
  expect(() => write('linked-folder/out', 'x')).toThrow('It parent contains a symlink')

  write('new/folder/file', 'x', null)
  const mode = (path: string) => statSync(join(root, path)).mode & 0o777
  expect([mode('new'), mode('new/folder'), mode('new/folder/file')]).toEqual([0o700, 0o700, 0o600])
  mkdirSync(join(root, 'folder'))
  expect(() => write('folder', 'x')).toThrow('It is not a regular file')
})

test('reads and writes where Node.js tells a file’s disk only once it is open, as on Windows', () => {
  const root = temporaryFolder()
  const files = createSafeFilesystem({
    ...node,
    lstat: path => Object.assign(node.lstat(path), { dev: 0 }),
  })
  const file = { root, path: join(root, 'a.txt'), maxBytes: 9, label: 'It' }
  files.atomicWrite({ ...file, bytes: Buffer.from('hull') })
  expect(files.readFile(file).bytes.toString()).toBe('hull')
})
