import { mkdir, mkdtemp, readdir, readFile, symlink, writeFile } from 'node:fs/promises'
import os from 'node:os'
import path from 'node:path'
import { beforeEach, describe, expect, it } from 'vitest'
import { runFilesystemOperation } from './filesystem.ts'
import { whileSwapped } from './testing/while-swapped.ts'

let outside: string
let root: string
const run = (operation: string, payload: unknown) => runFilesystemOperation(root, 'w1', operation, payload)
const encoded = (text: string) => Buffer.from(text).toString('base64')

beforeEach(async () => {
  outside = await mkdtemp(path.join(os.tmpdir(), 'runner-files-'))
  root = path.join(outside, 'workspace')
  await mkdir(root)
  await writeFile(path.join(outside, 'secret.txt'), 'secret')
  await symlink(outside, path.join(root, 'way-out'))
  await symlink(path.join(outside, 'secret.txt'), path.join(root, 'linked.txt'))
})

it('writes, lists, reads and removes inside the workspace', async () => {
  await run('write', { path: 'notes/today.md', content: encoded('Ship it') })
  expect(await run('list', { path: 'notes' })).toEqual([{ name: 'today.md', kind: 'file' }])
  expect(await run('read', { path: 'notes/today.md' })).toEqual({ content: encoded('Ship it') })
  await run('remove', { path: 'notes' })
  await expect(run('read', { path: 'notes/today.md' })).rejects.toThrow('This file or folder does not exist.')
})

it('makes the folder of a workspace that holds nothing yet', async () => {
  root = path.join(outside, 'accounts/a1/workspaces/w2')
  expect(await run('list', { path: '' })).toEqual([])
  await run('write', { path: 'today.md', content: encoded('Ship it') })
  expect(await run('list', { path: '' })).toEqual([{ name: 'today.md', kind: 'file' }])
})

describe('refuses every way out', () => {
  it.each([
    ['read', { path: '../secret.txt' }],
    ['read', { path: '/etc/hostname' }],
    ['read', { path: 'a/../../secret.txt' }],
    ['read', { path: 'way-out/secret.txt' }],
    ['read', { path: 'linked.txt' }],
    ['list', { path: 'way-out' }],
    ['write', { path: 'way-out/secret.txt', content: encoded('changed') }],
    ['remove', { path: 'way-out/secret.txt' }],
    ['remove', { path: '' }],
    ['remove', { path: '.' }],
    ['chmod', { path: 'x' }],
    ['read', { path: 'x\0' }],
    ['read', null],
  ])('%s %j', async (operation, payload) => {
    await expect(run(operation, payload)).rejects.toThrow()
    expect(await readFile(path.join(outside, 'secret.txt'), 'utf8')).toBe('secret')
  })

  it('replaces a link by a file of its own instead of writing through it', async () => {
    await run('write', { path: 'linked.txt', content: encoded('mine') })
    expect(await readFile(path.join(outside, 'secret.txt'), 'utf8')).toBe('secret')
    expect(await readFile(path.join(root, 'linked.txt'), 'utf8')).toBe('mine')
  })
})

// Another process swaps a folder for a link, as fast as it can, while operations go through that folder.
it.each([
  ['read', { path: 'inner/secret.txt' }],
  ['write', { path: 'inner/planted.txt', content: encoded('planted') }],
  ['remove', { path: 'inner/precious' }],
])('%s stays inside while its folder is swapped for a link', async (operation, payload) => {
  const target = path.join(outside, 'target')
  await mkdir(path.join(target, 'precious/deep'), { recursive: true })
  await writeFile(path.join(target, 'secret.txt'), 'secret')
  await mkdir(path.join(root, 'inner/precious/deep'), { recursive: true })
  await writeFile(path.join(root, 'inner/secret.txt'), 'mine')
  let done = 0
  await whileSwapped(path.join(root, 'inner'), target, async () => {
    const answer = await run(operation, payload).catch(() => null)
    if (answer) done++
    if (operation === 'read' && answer) expect(answer).toEqual({ content: encoded('mine') })
  })
  expect(done).toBeGreaterThan(0)
  expect((await readdir(target)).sort()).toEqual(['precious', 'secret.txt'])
  expect(await readdir(path.join(target, 'precious'))).toEqual(['deep'])
})
