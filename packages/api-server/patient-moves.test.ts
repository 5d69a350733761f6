import fs, { renameSync } from 'node:fs'
import { rename } from 'node:fs/promises'
import { syncBuiltinESMExports } from 'node:module'
import { afterEach, expect, test, vi } from 'vitest'
import { movePatiently } from './patient-moves.ts'

afterEach(() => {
  vi.restoreAllMocks()
  syncBuiltinESMExports()
})

const held = (code: string) => Object.assign(new Error(code), { code })

test.each([
  ['EPERM', true],
  ['EACCES', true],
  ['EBUSY', true],
  ['ENOENT', false],
])('on Windows a move that %s refuses for a moment is made after all: %s', async (code, isMade) => {
  const [atOnce, later] = [vi.spyOn(fs, 'renameSync'), vi.spyOn(fs.promises, 'rename')]
  atOnce.mockReturnValue().mockImplementationOnce(() => {
    throw held(code)
  })
  later.mockResolvedValue().mockRejectedValueOnce(held(code))
  movePatiently('win32')
  const tried = [() => renameSync('new', 'kept'), () => rename('new', 'kept')].map(async move => move())
  expect((await Promise.allSettled(tried)).map(({ status }) => status === 'fulfilled')).toEqual([
    isMade,
    isMade,
  ])
})
