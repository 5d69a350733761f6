import * as files from 'node:fs/promises'
import os from 'node:os'
import path from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'

it('goes down where Node.js tells a folder’s disk only once it is open, as on Windows', async () => {
  vi.doMock('node:fs/promises', () => ({
    ...files,
    lstat: async (place: string) => Object.assign(await files.lstat(place), { dev: 0 }),
  }))
  // Linux goes another way.
  vi.spyOn(process, 'platform', 'get').mockReturnValue('darwin')
  const { OpenFolder } = await import('./open-folder.ts')
  const root = await files.realpath(await files.mkdtemp(path.join(os.tmpdir(), 'quorvane-way-')))
  onTestFinished(async () => {
    vi.restoreAllMocks()
    vi.doUnmock('node:fs/promises')
    await files.rm(root, { recursive: true })
  })
  const top = await OpenFolder.root(root)
  const below = await top.below(['a', 'b'], true)
  expect(below.path('c')).toBe(path.join(root, 'a/b/c'))
  await below.close()
})
