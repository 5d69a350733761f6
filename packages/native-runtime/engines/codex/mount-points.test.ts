import { mkdir, mkdtemp, readdir, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, it } from 'vitest'
import { enterFolder } from './mount-points.ts'

it('clears what a sandbox left behind, but never under another turn in the same folder', async () => {
  const folder = await mkdtemp(path.join(tmpdir(), 'quorvane-mounts-'))
  const git = path.join(folder, '.git')
  await mkdir(git)
  const leaveFirst = await enterFolder({ folder, untouchable: [] })
  expect(await readdir(folder)).toEqual([])
  await mkdir(git)
  const leaveSecond = await enterFolder({ folder, untouchable: [] })
  await leaveFirst()
  expect(await readdir(folder)).toEqual(['.git'])
  await leaveSecond()
  expect(await readdir(folder)).toEqual([])
  await rm(folder, { recursive: true })
})
