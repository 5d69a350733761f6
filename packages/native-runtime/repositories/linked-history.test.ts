import { execFileSync } from 'node:child_process'
import { mkdir, mkdtemp, realpath, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { linkedHistory } from './linked-history.ts'

it.each([
  ['takes a store of git’s that lies elsewhere', 'tree', true, true],
  ['takes no folder that only names it', 'tree', false, false],
  ['takes nothing that lies two levels up', 'store/worktrees/tree', false, false],
  ['takes no store that holds the folder', 'store/worktrees/tree', true, false],
])('%s', async (_, working, isGits, isTaken) => {
  const root = await realpath(await mkdtemp(path.join(tmpdir(), 'linked-')))
  onTestFinished(() => rm(root, { recursive: true }))
  const store = path.join(root, 'store')
  const own = path.join(store, 'worktrees/tree')
  const folder = path.join(root, working)
  for (const place of [own, folder]) await mkdir(place, { recursive: true })
  if (isGits) execFileSync('git', ['init', '-q', '--bare', store])
  await writeFile(path.join(folder, '.git'), `gitdir: ${path.relative(folder, own) || '.'}\n`)
  await writeFile(path.join(own, 'commondir'), '../..\n')
  await writeFile(path.join(own, 'gitdir'), path.join(folder, '.git'))
  expect(await linkedHistory(folder)).toBe(isTaken ? store : null)
})
