import { existsSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { deleteWorkspaceFile } from './delete-workspace-file.ts'

let top: string
beforeEach(() => {
  top = mkdtempSync(join(tmpdir(), 'quorvane-delete-'))
  for (const folder of ['tree/screens', 'private']) mkdirSync(join(top, folder), { recursive: true })
  writeFileSync(join(top, 'private/key.txt'), 'x')
  writeFileSync(join(top, 'tree/screens/Old.tsx'), 'x')
  symlinkSync(join(top, 'private'), join(top, 'tree/linked'))
  symlinkSync(join(top, 'private/key.txt'), join(top, 'tree/key.txt'))
})
afterEach(() => rmSync(top, { recursive: true }))

test.each([
  ['../tree/screens/Old.tsx', 'Tool paths must be workspace-relative'],
  ['C:\\Old.tsx', 'Tool paths must be workspace-relative'],
  ['./', 'Cannot delete the workspace root'],
  ['.quorvane/context/TOKENS.md', 'Studio context and references are read-only'],
  ['screens', 'Cannot delete a missing or non-file workspace path: screens'],
])('never deletes %s', (path, message) => {
  expect(() => deleteWorkspaceFile(join(top, 'tree'), path)).toThrow(message)
})

test('deletes a design file, and nothing that a link leads to', () => {
  for (const path of ['linked/key.txt', 'key.txt'])
    expect(() => deleteWorkspaceFile(join(top, 'tree'), path)).toThrow('contains a symlink')
  expect(existsSync(join(top, 'private/key.txt'))).toBe(true)
  expect(deleteWorkspaceFile(join(top, 'tree'), 'screens/Old.tsx')).toEqual({ path: 'screens/Old.tsx' })
  expect(existsSync(join(top, 'tree/screens/Old.tsx'))).toBe(false)
})
