import { mkdir, mkdtemp, realpath, rm, symlink } from 'node:fs/promises'
import os from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { closedPlaces, privateFolderNotice } from './private-folders.ts'

let home: string
const at = (way: string) => path.join(home, way)
beforeEach(async () => {
  home = await realpath(await mkdtemp(path.join(os.tmpdir(), 'quorvane-home-')))
  vi.stubEnv('HOME', home)
  for (const way of ['code/shop', '.config/app/accounts/ada/files', '.config/app/browser', '.local/server'])
    await mkdir(at(way), { recursive: true })
  await symlink(at('.config'), at('code/settings'))
})
afterEach(async () => {
  vi.unstubAllEnvs()
  await rm(home, { recursive: true })
})
const data = () => [at('.config/app'), at('.local/server')]

it.each([
  ['the home folder', '.', false],
  ['all that lies above it', '..', false],
  ['a folder around the data', '.local', false],
  ['the data', '.local/server', false],
  ['a part of the data', '.config/app/browser', false],
  ['a link to where the data lies', 'code/settings', false],
  ['a project', 'code/shop', true],
  ['a folder beside the data', '.config/app-two', true],
  ['what the data holds for agents', '.config/app/accounts/ada/files', true],
])('%s: may agents work there?', async (_, way, may) => {
  const notice = await privateFolderNotice(at(way), data(), at('.config/app/accounts/ada'))
  expect(notice).toEqual(may ? null : expect.stringContaining('Quorvane’s own data'))
})

it('closes all of the data but the part that the agent works in', async () => {
  expect(await closedPlaces(data(), [at('code/shop')])).toEqual([at('.config/app')])
  expect(await closedPlaces(data(), [at('.config/app/accounts/ada/files')])).toEqual([
    at('.config/app/browser'),
  ])
})
